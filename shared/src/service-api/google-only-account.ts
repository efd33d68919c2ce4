/**
 * The `detail` by which clients know an account without a password. It stands apart from the schemas, so that pages
 * need not load their library for it.
 */
export const GOOGLE_ONLY_ACCOUNT = 'This account uses Google login. Please login with Google.';
