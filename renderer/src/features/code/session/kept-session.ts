/** What was open in a folder, for a page that is loaded anew. Another window begins afresh. */
const keyOf = (folder: string) => `torvan.code.session:${folder}`;

export function keepSession(folder: string, sessionId: string | null): void {
  if (sessionId === null) sessionStorage.removeItem(keyOf(folder));
  else sessionStorage.setItem(keyOf(folder), sessionId);
}

export function keptSession(folder: string): string | null {
  return sessionStorage.getItem(keyOf(folder));
}
