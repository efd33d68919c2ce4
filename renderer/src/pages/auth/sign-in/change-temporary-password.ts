import type { NextStep } from '#shared/ipc/namespaces/auth.ts';
import { areaLog } from '#shared/log/area-log.ts';

const log = areaLog('NewPasswordScreen');

/** Why a password was not changed: one of the screen's texts. */
export type ChangeFailure = 'invalidNewPassword' | 'temporaryPasswordInvalid' | 'failed';

/** Texts by what the service answers; without one nobody knows whether it has changed the password. */
const failures: Readonly<Record<string, ChangeFailure>> = {
  'API:HTTP:401': 'temporaryPasswordInvalid',
  'API:HTTP:403': 'temporaryPasswordInvalid',
  'API:HTTP:422': 'invalidNewPassword',
};

/** Sets the new password, and says how it goes on. */
export async function changeTemporaryPassword(
  password: string,
): Promise<NextStep | { next: 'retry'; failure: ChangeFailure }> {
  const { auth } = window.torvan;
  const changed = await auth.changeTemporaryPassword(password);
  const opened = changed.ok ? await auth.onLoginSuccess() : changed;
  if (opened.ok) return opened.data;
  log.error('password change failed', opened.code, opened.error);
  return { next: 'retry', failure: failures[opened.code ?? ''] ?? 'failed' };
}
