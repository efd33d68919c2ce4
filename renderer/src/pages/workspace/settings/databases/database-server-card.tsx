import { Server } from 'lucide-react';
import { useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { StateLabel } from '#renderer/shared/components/feedback/state-label.tsx';
import type { DatabaseServer } from '#shared/service-api/databases.ts';
import cardStyles from '../connection-card.module.css';
import { DatabaseServerDetails } from './database-server-details.tsx';
import { DatabaseSignInForm } from './database-sign-in-form.tsx';
import styles from './databases.module.css';
import { databasesApi } from './databases-api.ts';
import { tellFailure, tellOutcome } from './tell-outcome.ts';

const tones = {
  login_required: 'neutral',
  ready: 'good',
  login_expired: 'late',
  no_access: 'late',
  unavailable: 'bad',
  stopped: 'neutral',
} as const;

interface DatabaseServerCardProps {
  server: DatabaseServer;
  /** Whether the form for the user's account is open. */
  isSigningIn: boolean;
  onSigningInChange(isSigningIn: boolean): void;
}

export function DatabaseServerCard({ server, isSigningIn, onSigningInChange }: DatabaseServerCardProps) {
  const { t } = useTranslation('settings', { keyPrefix: 'database' });
  const { id, name, state } = server;
  const { running, run } = useOneCall();
  const openerRef = useRef<HTMLButtonElement>(null);
  const isStopped = state === 'stopped';
  const needsSignIn = state === 'login_required' || state === 'login_expired';
  const isFormOpen = isSigningIn && !isStopped;

  const tellFailed = (error: unknown) => tellFailure(name, error);
  const check = () =>
    void run('check', databasesApi.check(id)).then(
      (checked) => tellOutcome(checked, t('recheckSucceeded')),
      tellFailed,
    );
  const disconnect = () => void run('disconnect', databasesApi.disconnect(id)).catch(tellFailed);
  const closeForm = () => {
    flushSync(() => onSigningInChange(false));
    openerRef.current?.focus();
  };

  const buttonProps = (call: Call) => ({
    size: 'small' as const,
    disabled: running !== null,
    loading: running === call,
  });
  const opener = (
    <Button {...buttonProps('signIn')} ref={openerRef} onClick={() => onSigningInChange(true)}>
      {t(running === 'signIn' ? 'signingIn' : needsSignIn ? 'login' : 'changeAccount')}
    </Button>
  );
  return (
    <article className={cardStyles.card}>
      <span className={cardStyles.mark} aria-hidden="true">
        <Server size={16} />
      </span>
      <div className={cardStyles.text}>
        <h3 className={styles.name}>
          {name}
          <StateLabel tone={tones[state]}>{t(`status.${state}`)}</StateLabel>
        </h3>
        <p className={styles.small}>{t(isStopped ? 'companyStopped' : 'companyOffered')}</p>
        <DatabaseServerDetails server={server} />
        {isFormOpen && (
          <DatabaseSignInForm
            server={server}
            isRunning={running === 'signIn'}
            signIn={(account) => run('signIn', databasesApi.signIn(id, account))}
            onClose={closeForm}
          />
        )}
        {!isFormOpen && !needsSignIn && !isStopped && (
          <div className={styles.ways}>
            <Button {...buttonProps('check')} onClick={check}>
              {t(running === 'check' ? 'rechecking' : 'recheck')}
            </Button>
            {opener}
            <Button {...buttonProps('disconnect')} onClick={disconnect}>
              {t(running === 'disconnect' ? 'disconnecting' : 'disconnect')}
            </Button>
          </div>
        )}
      </div>
      {!isFormOpen && needsSignIn && opener}
    </article>
  );
}

type Call = 'signIn' | 'check' | 'disconnect';

/** What the service is being asked about a server, one thing at a time. */
function useOneCall() {
  const [running, setRunning] = useState<Call | null>(null);
  const run = async <Answer,>(call: Call, answer: Promise<Answer>) => {
    setRunning(call);
    try {
      return await answer;
    } finally {
      setRunning(null);
    }
  };
  return { running, run };
}
