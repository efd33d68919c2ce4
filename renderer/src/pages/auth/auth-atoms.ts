import { atom } from 'jotai';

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
};
