import { useSetAtom } from 'jotai';
import { useEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/shared/components/controls/button.tsx';
import { LanguageSelector } from '#renderer/shared/components/controls/language-selector.tsx';
import { TorvanLogoIcon } from '#renderer/shared/components/icons/torvan-logo-icon.tsx';
import { authPageAtoms } from './auth-atoms.ts';
import styles from './welcome-screen.module.css';

export function WelcomeScreen() {
  const { t } = useTranslation('auth');
  const setPage = useSetAtom(authPageAtoms.pageAtom);
  const startRef = useRef<HTMLButtonElement>(null);

  // Focused so that Enter continues, but without a focus ring until the keyboard is used.
  useEffect(() => startRef.current?.focus({ focusVisible: false }), []);

  return (
    <main className={styles.screen}>
      <LanguageSelector className={styles.language} />
      <TorvanLogoIcon width={200} height={54} />
      <p className={styles.welcome}>{t('welcome')}</p>
      <Button ref={startRef} variant="primary" className={styles.start} onClick={() => setPage('login')}>
        {t('loginOrSignup')}
      </Button>
    </main>
  );
}
