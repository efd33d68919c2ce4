import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { codeOfError } from '#shared/errors/error-text.ts';
import { Failure } from '../components/feedback/failure.tsx';
import { Pending } from '../components/feedback/pending.tsx';
import { signInAgain } from './sign-in-again.ts';

const EXPIRED = ['APIClient:ReauthUnavailable', 'API:HTTP:401'];

/** What is missing: a valid sign-in, the connection, or a service that works. */
export function troubleOf(error: unknown): 'sessionExpired' | 'noConnection' | 'serviceFailing' {
  const code = codeOfError(error) ?? '';
  if (EXPIRED.includes(code)) return 'sessionExpired';
  return code === 'APIClient:Network' ? 'noConnection' : 'serviceFailing';
}

interface MissingUserProps {
  /** Asks the service who is signed in, again and again by itself. */
  query: { failureReason: unknown; refetch(): Promise<unknown> };
  /** Says what is waited for. */
  label?: string;
}

/** Stands where a user should be, says why there is none, and offers the way on. */
export function MissingUser({ query: { failureReason, refetch }, label }: MissingUserProps) {
  const { t } = useTranslation('errors');
  const [isRetrying, setIsRetrying] = useState(false);
  const retry = async () => {
    setIsRetrying(true);
    await refetch();
    setIsRetrying(false);
  };

  if (!failureReason) return <Pending label={label} />;
  const trouble = troubleOf(failureReason);
  const text = { title: t(trouble), description: t(`${trouble}Description`) };
  if (trouble !== 'sessionExpired')
    return <Failure {...text} onRetry={() => void retry()} retrying={isRetrying} />;
  return <Failure {...text} action={t('signInAgain')} onRetry={signInAgain} />;
}
