/**
 * The `detail` of a refusal for accounts without a password. In a file of its own, so that pages can use it
 * without loading the schema library.
 */
export const GOOGLE_ONLY_ACCOUNT = 'This account uses Google login. Please login with Google.';
