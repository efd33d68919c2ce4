import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { codeOfError } from '#shared/errors/error-text.ts';
import { Failure } from '../components/feedback/failure.tsx';
import { Pending } from '../components/feedback/pending.tsx';

const EXPIRED = ['APIClient:ReauthUnavailable', 'API:HTTP:401'];

/** Whether only another sign-in can help. */
export function isSessionExpired(error: unknown): boolean {
  return EXPIRED.includes(codeOfError(error) ?? '');
}

interface MissingUserProps {
  /** Asks the service who is signed in, again and again by itself. */
  query: { failureReason: unknown; refetch(): Promise<unknown> };
  /** Says what is waited for. */
  label?: string;
}

/** Stands where a user should be. It says whether the sign-in, the connection or the service is missing. */
export function MissingUser({ query: { failureReason, refetch }, label }: MissingUserProps) {
  const { t } = useTranslation('errors');
  const [isRetrying, setIsRetrying] = useState(false);
  const retry = async () => {
    setIsRetrying(true);
    await refetch();
    setIsRetrying(false);
  };

  if (!failureReason) return <Pending label={label} />;
  if (isSessionExpired(failureReason)) {
    return (
      <Failure
        title={t('sessionExpired')}
        description={t('sessionExpiredDescription')}
        action={t('signInAgain')}
        onRetry={() => void window.torvan.auth.clearTokenAndRestart()}
      />
    );
  }
  const reason = codeOfError(failureReason) === 'APIClient:Network' ? 'noConnection' : 'serviceFailing';
  return (
    <Failure
      title={t(reason)}
      description={t(`${reason}Description`)}
      onRetry={() => void retry()}
      retrying={isRetrying}
    />
  );
}
