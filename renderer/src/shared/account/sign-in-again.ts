import { afterAllHaveSaved } from './after-all-have-saved.ts';

/** The way on for whoever's sign-in has expired: the application starts anew. */
export function signInAgain(): void {
  void afterAllHaveSaved(() => void window.torvan.auth.clearTokenAndRestart());
}
