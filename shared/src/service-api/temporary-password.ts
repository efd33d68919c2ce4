// In a file of its own, so that pages can use it without loading the schema library.

/** The `detail` with which signing in with an expired temporary password is refused. */
export const TEMPORARY_PASSWORD_EXPIRED = 'The temporary password has expired';

export type PasswordLength = { min: number; max: number };

/** What keeps a text from being a new password; null if nothing does. */
export function faultOfNewPassword(
  password: string,
  { min, max }: PasswordLength,
): 'invalidCharacters' | 'invalidLength' | null {
  if (!/^[ -~]*$/.test(password)) return 'invalidCharacters';
  // The sign-in takes no password of blanks alone, so they don't count at the ends.
  return password.trim().length < min || password.length > max ? 'invalidLength' : null;
}
