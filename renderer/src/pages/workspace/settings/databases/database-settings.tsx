import { Server } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { hasFailed, isPassing } from '#renderer/shared/account/query-client.tsx';
import { signInAgain } from '#renderer/shared/account/sign-in-again.ts';
import { EmptyState } from '#renderer/shared/components/feedback/empty-state.tsx';
import { Failure } from '#renderer/shared/components/feedback/failure.tsx';
import { Pending } from '#renderer/shared/components/feedback/pending.tsx';
import { APIError } from '#shared/http/api-error.ts';
import { SettingsSection } from '../settings-section.tsx';
import { DatabaseServerCard } from './database-server-card.tsx';
import { reasonOf, useDatabaseServers } from './databases-api.ts';

/** The databases of the company that the agent may read for the user. */
export function DatabaseSettings() {
  const { t } = useTranslation('settings', { keyPrefix: 'database' });
  return (
    <SettingsSection title={t('title')} introduction={t('help')}>
      <DatabaseServers />
    </SettingsSection>
  );
}

function DatabaseServers() {
  const { t } = useTranslation('settings', { keyPrefix: 'database' });
  const query = useDatabaseServers();
  const { data, error, isFetching, refetch } = query;
  /** One form at a time, so that it is clear which one Escape closes. */
  const [signingInAt, setSigningInAt] = useState<string | null>(null);

  // What was listed before a refusal is no longer offered.
  if (hasFailed(query) || (error && !isPassing(error)))
    return <ListingFailure error={error} onRetry={() => void refetch()} retrying={isFetching} />;
  if (!data) return <Pending label={t('loading')} />;
  if (data.servers.length === 0)
    return <EmptyState icon={Server} title={t('empty')} description={t('emptyHelp')} />;
  return data.servers.map((server) => (
    <DatabaseServerCard
      key={server.id}
      server={server}
      isSigningIn={signingInAt === server.id}
      onSigningInChange={(isSigningIn) => setSigningInAt(isSigningIn ? server.id : null)}
    />
  ));
}

interface ListingFailureProps {
  error: Error | null;
  onRetry(): void;
  retrying: boolean;
}

function ListingFailure({ error, ...retry }: ListingFailureProps) {
  const { t } = useTranslation(['settings', 'errors']);
  const [lastError, setLastError] = useState(error);
  // The next attempt begins without one.
  if (error && error !== lastError) setLastError(error);

  const isUnsupported = lastError instanceof APIError && lastError.status === 404;
  const reason = isUnsupported ? 'serverUnavailable' : (reasonOf(lastError) ?? 'loadFailed');
  const title = t(`settings:database.${reason}`);
  if (reason === 'loginRequired')
    return <Failure title={title} action={t('errors:signInAgain')} onRetry={signInAgain} />;
  return <Failure title={title} {...retry} />;
}
