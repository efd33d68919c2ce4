/** Stores the open session of each folder, so that a reloaded page opens it again. Each window has its own. */
const keyOf = (folder: string) => `torvan.code.session:${folder}`;

export function keepSession(folder: string, sessionId: string | null): void {
  if (sessionId === null) sessionStorage.removeItem(keyOf(folder));
  else sessionStorage.setItem(keyOf(folder), sessionId);
}

export function keptSession(folder: string): string | null {
  return sessionStorage.getItem(keyOf(folder));
}
