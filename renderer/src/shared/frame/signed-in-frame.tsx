import { useTranslation } from 'react-i18next';
import type { User } from '#shared/service-api/accounts.ts';
import { QueryProvider } from '../account/query-client.tsx';
import { useAuth } from '../account/use-auth.ts';
import { Button } from '../components/controls/button.tsx';
import { LanguageSelector } from '../components/controls/language-selector.tsx';
import { Pending } from '../components/feedback/pending.tsx';
import { TorvanLogoIcon } from '../components/icons/torvan-logo-icon.tsx';
import { Row } from '../components/layout/flex.tsx';
import styles from './signed-in-frame.module.css';

/** A window without content of its own yet: it says who is signed in and offers to sign out. */
export function SignedInFrame() {
  return (
    <div className={styles.frame}>
      <header className={styles.header}>
        <TorvanLogoIcon width={75} height={20} />
        <LanguageSelector />
      </header>
      <main className={styles.content}>
        <QueryProvider>
          <Session />
        </QueryProvider>
      </main>
    </div>
  );
}

function Session() {
  const { t } = useTranslation(['auth', 'common', 'errors']);
  const { user, isAuthLoading, logout, sessionUserQuery } = useAuth();
  if (isAuthLoading) return <Pending />;
  return (
    <>
      {user ? <Account user={user} /> : <p role="alert">{t('errors:userIdNotFound')}</p>}
      <Row className={styles.actions}>
        {!user && <Button onClick={() => void sessionUserQuery.refetch()}>{t('common:retry')}</Button>}
        <Button onClick={logout}>{t('logout')}</Button>
      </Row>
    </>
  );
}

function Account({ user: { username, email } }: { user: User }) {
  const { t } = useTranslation('auth');
  const name = username || email;
  return (
    <div>
      <div className={styles.initial} aria-hidden="true">
        {[...name][0]}
      </div>
      <p className={styles.name}>{t('userDisplayName', { name })}</p>
      <p className={styles.email}>{email}</p>
    </div>
  );
}
