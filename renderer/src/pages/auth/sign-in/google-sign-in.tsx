import { buildSettings } from '#renderer/shared/config/build-settings.ts';
import { GoogleOAuthButton } from './google-oauth-button.tsx';
import styles from './google-sign-in.module.css';

/** The way in without a password, above the form; where the deployment has none, nothing. */
export function GoogleSignIn({ divider }: { divider: string }) {
  if (!buildSettings.googleSignInEnabled) return null;
  return (
    <>
      <GoogleOAuthButton />
      <p className={styles.divider}>{divider}</p>
    </>
  );
}
