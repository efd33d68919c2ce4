import { buildSettings } from '#renderer/shared/config/build-settings.ts';
import { GoogleOAuthButton } from './google-oauth-button.tsx';
import styles from './google-sign-in.module.css';

/** The Google button above the form; nothing where the deployment has no Google sign-in. */
export function GoogleSignIn({ divider }: { divider: string }) {
  if (!buildSettings.googleSignInEnabled) return null;
  return (
    <>
      <GoogleOAuthButton />
      <p className={styles.divider}>{divider}</p>
    </>
  );
}
