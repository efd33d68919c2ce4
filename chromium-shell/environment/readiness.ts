/** Progress of the start. In unit tests no application is launched, so nothing waits for it. */
export const readiness = { isLaunched: false, isReady: false };

export const SESSION_COMPLAINT = 'Session can only be received when app is ready';

/** Throws where Electron requires the application to be ready. */
export function requireReady(complaint: string): void {
  if (readiness.isLaunched && !readiness.isReady) throw new Error(complaint);
}
