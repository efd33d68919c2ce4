/** How far the application has come. Where nobody launches one, as in a unit test, nothing waits for it. */
export const readiness = { isLaunched: false, isReady: false };

export const SESSION_COMPLAINT = 'Session can only be received when app is ready';

/** What Electron refuses before the application is ready is refused here, too. */
export function requireReady(complaint: string): void {
  if (readiness.isLaunched && !readiness.isReady) throw new Error(complaint);
}
