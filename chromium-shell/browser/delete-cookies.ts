import type { Protocol } from 'devtools-protocol';
import type { DevToolsSession } from './devtools-connection.ts';

/** The DevTools protocol can't delete single cookies, so they are set to expire. */
export async function deleteCookies(
  devTools: DevToolsSession,
  isDeleted: (cookie: Protocol.Network.Cookie) => boolean,
  browserContextId?: string,
): Promise<void> {
  const { cookies } = await devTools.send('Storage.getCookies', { browserContextId });
  const expired = cookies
    .filter(isDeleted)
    .map(({ name, domain, path }) => ({ name, value: '', domain, path, expires: 1 }));
  if (expired.length === 0) return;
  // Not awaited, because Chromium processes commands in order. Fails only if the browser exits.
  devTools.send('Storage.setCookies', { cookies: expired, browserContextId }).catch(() => {});
}
