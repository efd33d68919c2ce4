import { useId } from 'react';
import { useTranslation } from 'react-i18next';
import { StateLabel } from '#renderer/shared/components/feedback/state-label.tsx';
import { Spinner } from '#renderer/shared/components/icons/spinner.tsx';
import type { DatabaseServer } from '#shared/service-api/databases.ts';
import cardStyles from '../connection-card.module.css';
import { formatMoment } from '../format-moment.ts';
import { Hint } from '../hint.tsx';
import styles from './databases.module.css';

/** What to do about the server's state, the user's account there, and the databases that it reaches. */
export function DatabaseServerDetails({ server }: { server: DatabaseServer }) {
  const { t, i18n } = useTranslation('settings', { keyPrefix: 'database' });
  const { state, username, databases } = server;
  // Its button says it all.
  if (state === 'login_required') return null;
  const isEmpty = state === 'ready' && databases.length === 0;
  const verifiedAt = formatMoment(server.verified_at, i18n.language);
  const [beforeName, afterName] = t('myAccount', { username: '\n' }).split('\n');
  return (
    <>
      <p className={cardStyles.state}>{t(isEmpty ? 'noDatabasesHelp' : `statusHelp.${state}`)}</p>
      {username !== null && state !== 'stopped' && (
        <div className={cardStyles.state}>
          <p>
            {beforeName}
            <strong>{username}</strong>
            {afterName}
          </p>
          {verifiedAt && <p>{t('lastVerified', { time: verifiedAt })}</p>}
        </div>
      )}
      {state === 'ready' && !isEmpty && <DatabaseList databases={databases} />}
    </>
  );
}

function DatabaseList({ databases }: Pick<DatabaseServer, 'databases'>) {
  const { t } = useTranslation('settings', { keyPrefix: 'database' });
  const titleId = useId();
  return (
    <>
      <div className={styles.databasesTitle}>
        <strong id={titleId}>{t('discoveredDatabases', { count: databases.length })}</strong>
        <Hint text={t('structureHelp')} />
        <StateLabel>{t('readOnly')}</StateLabel>
      </div>
      <ul aria-labelledby={titleId} className={styles.databases}>
        {databases.map(({ name, state }) => (
          <li key={name}>
            <span>{name}</span>
            <small className={state === 'unavailable' ? styles.failed : undefined}>
              {state === 'collecting' && <Spinner size={12} />}
              {t(`databaseStatus.${state}`)}
            </small>
          </li>
        ))}
      </ul>
    </>
  );
}
