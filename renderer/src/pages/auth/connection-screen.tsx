import { useTranslation } from 'react-i18next';
import { MissingUser } from '#renderer/shared/account/missing-user.tsx';
import { LanguageSelector } from '#renderer/shared/components/controls/language-selector.tsx';
import { TorvanLogoIcon } from '#renderer/shared/components/icons/torvan-logo-icon.tsx';
import styles from './connection-screen.module.css';
import type { useResumedSignIn } from './use-resumed-sign-in.ts';

/** Shown until the service has answered who is signed in. */
export function ConnectionScreen({ query }: { query: ReturnType<typeof useResumedSignIn> }) {
  const { t } = useTranslation('auth');
  return (
    <main className={styles.screen}>
      <LanguageSelector className={styles.language} />
      <TorvanLogoIcon width={200} height={54} />
      <div className={styles.state}>
        <MissingUser query={query} label={t('connecting')} />
      </div>
    </main>
  );
}
