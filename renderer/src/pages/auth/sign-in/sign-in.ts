import { DISK_FULL } from '#shared/errors/error-text.ts';
import type { Credentials, NextStep } from '#shared/ipc/namespaces/auth.ts';
import { areaLog } from '#shared/log/area-log.ts';

const log = areaLog('LoginForm');

/** Why a sign-in failed: the key of a text, or a message of the main process. */
export type SignInFailure = { key: 'wrongCredentials' | 'loginFailed' } | { message: string };

type SignInOutcome = NextStep | { next: 'retry'; failure: SignInFailure };

/** Signs in, and returns what the page has to do next. */
export async function signIn(credentials: Credentials): Promise<SignInOutcome> {
  const { auth } = window.torvan;

  const login = await auth.login(credentials);
  if (!login.ok) {
    log.error('login failed', login.code, login.error);
    // The general text for a 404 doesn't fit here.
    return retry(login.code === 'API:HTTP:404' ? { key: 'loginFailed' } : { message: login.error });
  }
  if (!login.data) return retry({ key: 'wrongCredentials' });

  const opened = await auth.onLoginSuccess();
  if (opened.ok) return opened.data;
  // The only reason that users can do something about.
  return retry(opened.code === DISK_FULL ? { message: opened.error } : { key: 'loginFailed' });
}

function retry(failure: SignInFailure): SignInOutcome {
  return { next: 'retry', failure };
}
