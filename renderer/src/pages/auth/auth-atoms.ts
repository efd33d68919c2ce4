import { atom } from 'jotai';
import type { NextStep } from '#shared/ipc/namespaces/auth.ts';

export type AuthScreenName =
  'welcome' | 'login' | 'signup' | 'emailVerification' | 'survey' | 'resetPassword';

/** What the screens of the sign-in page share. */
export const authPageAtoms = {
  /** The screen shown. */
  pageAtom: atom<AuthScreenName>('welcome'),
  /** The last sign-up whose verification mail was sent. */
  signupDataAtom: atom<{ email: string; username: string } | null>(null),
  /** An account that signed in before its address was verified. */
  unverifiedEmailAtom: atom<string | null>(null),
  /** The address that was verified last, with which people sign in next. */
  verifiedEmailAtom: atom(''),
};

/** Shows what is left to do. Whoever has to sign in finds the way there by themselves. */
export const goOnAction = atom(null, (_get, set, step: NextStep) => {
  if (step.next === 'emailVerification') {
    // An earlier sign-up in this window may have been for another address.
    set(authPageAtoms.signupDataAtom, null);
    set(authPageAtoms.unverifiedEmailAtom, step.email);
  }
  if (step.next === 'emailVerification' || step.next === 'survey') set(authPageAtoms.pageAtom, step.next);
});
