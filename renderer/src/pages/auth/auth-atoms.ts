import { atom } from 'jotai';
import type { NextStep } from '#shared/ipc/namespaces/auth.ts';
import type { PasswordLength } from '#shared/service-api/temporary-password.ts';

export type AuthScreenName =
  'welcome' | 'login' | 'newPassword' | 'signup' | 'emailVerification' | 'survey' | 'resetPassword';

/** State that the screens of the sign-in page share. */
export const authPageAtoms = {
  /** The screen shown. */
  pageAtom: atom<AuthScreenName>('welcome'),
  /** How long a password has to be that replaces a temporary one. */
  newPasswordLengthAtom: atom<PasswordLength>({ min: 8, max: 64 }),
  /** The last sign-up whose verification mail was sent. */
  signupDataAtom: atom<{ email: string; username: string } | null>(null),
  /** An account that signed in before its address was verified. */
  unverifiedEmailAtom: atom<string | null>(null),
  /** The address that was verified last, with which people sign in next. */
  verifiedEmailAtom: atom(''),
};

/** Opens the screen for the user's next step. There is none for signing in, since every screen leads there. */
export const goOnAction = atom(null, (_get, set, step: NextStep) => {
  if (step.next === 'emailVerification') {
    // It may belong to an earlier sign-up with another address.
    set(authPageAtoms.signupDataAtom, null);
    set(authPageAtoms.unverifiedEmailAtom, step.email);
  }
  if (step.next === 'newPassword') set(authPageAtoms.newPasswordLengthAtom, step);
  if (step.next !== 'application' && step.next !== 'login') set(authPageAtoms.pageAtom, step.next);
});
