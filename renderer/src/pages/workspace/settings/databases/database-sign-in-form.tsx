import { ChevronRight } from 'lucide-react';
import { type FormEvent, useEffect, useId, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { TextField } from '#renderer/shared/components/controls/text-field.tsx';
import { AlertIcon } from '#renderer/shared/components/icons/alert-icon.tsx';
import { useDismissableLayer } from '#renderer/shared/layers/use-dismissable-layer.ts';
import type { DatabaseServer, DatabaseSignIn } from '#shared/service-api/databases.ts';
import styles from './database-sign-in-form.module.css';
import { reasonOf } from './databases-api.ts';
import { tellFailure, tellOutcome } from './tell-outcome.ts';

interface DatabaseSignInFormProps {
  server: DatabaseServer;
  isRunning: boolean;
  signIn(account: DatabaseSignIn): Promise<DatabaseServer>;
  onClose(): void;
}

/** The password is nowhere but in its field, and goes with it. */
export function DatabaseSignInForm({ server, isRunning, signIn, onClose }: DatabaseSignInFormProps) {
  const { t } = useTranslation('settings', { keyPrefix: 'database' });
  const titleId = useId();
  const formRef = useRef<HTMLFormElement>(null);
  const passwordRef = useRef<HTMLInputElement>(null);
  const [isComplete, setComplete] = useState(false);
  const [failure, setFailure] = useState<ReturnType<typeof reasonOf> | 'actionFailed'>();
  const knowsName = server.state === 'login_expired';
  // Escape leaves the form, and only then the settings.
  useDismissableLayer({
    open: true,
    layerRef: formRef,
    closeOnEscape: !isRunning,
    closeOnOutsideClick: false,
    onDismiss: onClose,
  });

  // Some browsers answer with a promise, which is no clean-up.
  const showWhole = () => void formRef.current?.scrollIntoView({ block: 'nearest' });
  useEffect(showWhole, []);

  const follow = ({ currentTarget }: FormEvent<HTMLFormElement>) => {
    const { username, password } = accountIn(currentTarget);
    setComplete(username !== '' && password !== '');
    setFailure(undefined);
  };
  const submit = async (event: FormEvent<HTMLFormElement>) => {
    event.preventDefault();
    if (!isComplete || isRunning) return;
    setFailure(undefined);
    try {
      const changed = await signIn(accountIn(event.currentTarget));
      if (formRef.current) onClose();
      else tellOutcome(changed, t('statusHelp.ready'));
    } catch (error) {
      if (formRef.current) showFailure(error);
      else tellFailure(server.name, error);
    }
  };
  const showFailure = (error: unknown) => {
    const reason = reasonOf(error) ?? 'actionFailed';
    setFailure(reason);
    if (reason !== 'signInRefused' || !passwordRef.current) return;
    passwordRef.current.value = '';
    passwordRef.current.focus();
    setComplete(false);
  };

  const fieldProps = { required: true, readOnly: isRunning, autoCapitalize: 'off' };
  return (
    <form
      ref={formRef}
      aria-labelledby={titleId}
      noValidate
      className={styles.form}
      onInput={follow}
      onSubmit={submit}
    >
      <div className={styles.wide}>
        <strong id={titleId}>{t('personalLogin')}</strong>
        <p className={styles.help}>{t('credentialsHelp')}</p>
      </div>
      <TextField
        {...fieldProps}
        name="username"
        label={t('username')}
        defaultValue={server.username ?? ''}
        autoComplete="off"
        autoFocus={!knowsName}
        onFocus={({ target }) => target.select()}
      />
      <TextField
        {...fieldProps}
        ref={passwordRef}
        name="password"
        label={t('password')}
        type="password"
        revealable
        // Browsers would fill in the one for Torvan.
        autoComplete="new-password"
        autoFocus={knowsName}
      />
      <details className={styles.wide} onToggle={showWhole}>
        <summary>
          <ChevronRight size={12} aria-hidden="true" />
          {t('advanced')}
        </summary>
        <TextField
          name="initialDatabase"
          label={t('initialDatabase')}
          hint={t('initialDatabaseHelp')}
          readOnly={isRunning}
          autoComplete="off"
        />
      </details>
      <div className={`${styles.wide} ${styles.end}`}>
        <div className={styles.news}>
          <p role="status">{isRunning && t('connectingServer')}</p>
          {failure && (
            <p ref={showWhole} role="alert" className={styles.failure}>
              <AlertIcon size={14} />
              {t(failure)}
            </p>
          )}
        </div>
        {!isRunning && (
          <Button size="small" onClick={onClose}>
            {t('cancel')}
          </Button>
        )}
        <Button type="submit" variant="primary" size="small" disabled={!isComplete} loading={isRunning}>
          {t(isRunning ? 'signingIn' : 'login')}
        </Button>
      </div>
    </form>
  );
}

function accountIn(form: HTMLFormElement): DatabaseSignIn {
  const fields = new FormData(form);
  const textOf = (name: string) => String(fields.get(name) ?? '');
  return {
    username: textOf('username').trim(),
    password: textOf('password'),
    initial_database: textOf('initialDatabase').trim() || undefined,
  };
}
