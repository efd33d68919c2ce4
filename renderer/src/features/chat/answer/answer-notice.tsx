import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { signInAgain } from '#renderer/shared/account/sign-in-again.ts';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { AlertIcon } from '#renderer/shared/components/icons/alert-icon.tsx';
import { Spinner } from '#renderer/shared/components/icons/spinner.tsx';
import type { StopReason } from '#shared/service-api/conversations.ts';
import type { AnswerError } from '../run/answer.ts';
import styles from './answer-notice.module.css';

const limits = {
  time: 'taskTimeBudgetError',
  calls: 'taskCallBudgetError',
  output: 'taskOutputBudgetError',
  storage: 'resultStorageError',
} as const satisfies Record<StopReason, string>;

interface AnswerNoticeProps {
  /** "running": the service is working on the answer, which doesn't stream to this page. */
  errorType: AnswerError | 'interrupted' | 'running' | 'running_canvas' | 'not_shown';
  /** Whether files of the answer were finished before it ended. */
  hasResults?: boolean;
  /** Asks the question again, or draws the answer again. Undefined if that can't help. */
  onRetry?(): void;
}

/** Explains why an answer is incomplete, with buttons for what the user can do. */
export function AnswerNotice({ errorType, hasResults = false, onRetry }: AnswerNoticeProps) {
  const { t } = useTranslation(['chat', 'common', 'auth', 'errors']);
  const retry = onRetry && <Button onClick={onRetry}>{t('common:retry')}</Button>;
  const saved = hasResults ? t('savedResultsAvailable') : undefined;
  switch (errorType) {
    case 'time':
    case 'calls':
    case 'output':
    case 'storage':
      return (
        <Failed title={t(limits[errorType])} help={saved}>
          {retry}
        </Failed>
      );
    case 'checking':
      return <GoesOn>{t('recoveryChecking')}</GoesOn>;
    case 'lost':
      return <GoesOn>{t('recoveryRunning')}</GoesOn>;
    case 'running':
      return <GoesOn>{t('taskRunning')}</GoesOn>;
    case 'running_canvas':
      return <GoesOn>{t('taskRunningCanvas')}</GoesOn>;
    case 'canceled':
      return <p className={styles.quiet}>{t('responseCanceled')}</p>;
    case 'aborted':
      return <p className={styles.quiet}>{t('responseAborted')}</p>;
    case 'interrupted':
      return (
        <>
          <p className={styles.quiet}>{t('responseInterrupted')}</p>
          {retry && <div className={styles.actions}>{retry}</div>}
        </>
      );
    case 'busy':
      return <Failed title={t('taskRunning')}>{retry}</Failed>;
    case 'gone':
      return <Failed title={t('errors:notFound')} />;
    case 'too_large':
      return <Failed title={t('requestTooLarge')} help={t('narrowTaggedScope')} />;
    case 'signed_out':
      return (
        <Failed title={t('signedOut')} help={t('signedOutHelp')}>
          <Button onClick={signInAgain}>{t('auth:login')}</Button>
          {retry}
        </Failed>
      );
    case 'network':
      return (
        <Failed title={t('networkError')} help={t('tryAgainLater')}>
          {retry}
        </Failed>
      );
    case 'not_shown':
      return (
        <Failed title={t('errors:partFailed')} help={t('errors:partFailedDescription')}>
          {retry}
        </Failed>
      );
    case 'failed':
      return (
        <Failed title={t('temporaryError')} help={t('tryAgainLater')}>
          {retry}
        </Failed>
      );
  }
}

function GoesOn({ children }: { children: string }) {
  return (
    <p role="status" className={styles.quiet}>
      <Spinner size={14} />
      {children}
    </p>
  );
}

interface FailedProps {
  title: string;
  help?: string;
  children?: ReactNode;
}

function Failed({ title, help, children }: FailedProps) {
  return (
    <div role="alert" className={styles.failed}>
      <AlertIcon size={16} />
      <p>{title}</p>
      {help && <p className={styles.help}>{help}</p>}
      {children && <div className={styles.actions}>{children}</div>}
    </div>
  );
}
