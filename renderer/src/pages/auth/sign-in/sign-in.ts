import { DISK_FULL } from '#shared/errors/error-text.ts';
import type { Credentials, NextStep } from '#shared/ipc/namespaces/auth.ts';
import { areaLog } from '#shared/log/area-log.ts';

const log = areaLog('LoginForm');

/** Why a sign-in failed: one of the page's texts, or what the application says. */
export type SignInFailure = { key: 'wrongCredentials' | 'loginFailed' } | { message: string };

type SignInOutcome = NextStep | { next: 'retry'; failure: SignInFailure };

/** Signs in with the credentials as they were typed, and says how it goes on. */
export async function signIn(credentials: Credentials): Promise<SignInOutcome> {
  const { auth } = window.torvan;

  const login = await auth.login(credentials);
  if (!login.ok) {
    log.error('login failed', login.code, login.error);
    // The text of a 404 speaks of something that people had before.
    return retry(login.code === 'API:HTTP:404' ? { key: 'loginFailed' } : { message: login.error });
  }
  if (!login.data) return retry({ key: 'wrongCredentials' });

  const opened = await auth.onLoginSuccess();
  if (opened.ok) return opened.data;
  // The one reason that its reader can do something about.
  return retry(opened.code === DISK_FULL ? { message: opened.error } : { key: 'loginFailed' });
}

function retry(failure: SignInFailure): SignInOutcome {
  return { next: 'retry', failure };
}
