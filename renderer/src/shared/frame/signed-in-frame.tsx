import { useTranslation } from 'react-i18next';
import type { User } from '#shared/service-api/accounts.ts';
import { MissingUser } from '../account/missing-user.tsx';
import { QueryProvider } from '../account/query-client.tsx';
import { useAuth } from '../account/use-auth.ts';
import { Button } from '../components/controls/button.tsx';
import { LanguageSelector } from '../components/controls/language-selector.tsx';
import { TorvanLogoIcon } from '../components/icons/torvan-logo-icon.tsx';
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
  const { t } = useTranslation('auth');
  const { user, logout, sessionUserQuery } = useAuth();
  if (!user) return <MissingUser query={sessionUserQuery} />;
  return (
    <>
      <Account user={user} />
      <Button onClick={logout}>{t('logout')}</Button>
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
