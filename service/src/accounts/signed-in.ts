import type { Context } from 'hono';
import { deleteCookie, getCookie, setCookie } from 'hono/cookie';
import { createMiddleware } from 'hono/factory';
import { HTTPException } from 'hono/http-exception';
import type { Sessions, SessionTokens } from './sessions.ts';

/** The variables of a request that has passed `signedIn`. */
export type SignedIn = { Variables: { accountId: number } };

export function signedIn(sessions: Sessions) {
  return createMiddleware<SignedIn>(async (c, next) => {
    const accountId = await readAccount(c, sessions);
    if (sessions.isLimited(accountId)) throw new HTTPException(403, { message: 'A new password is missing' });
    c.set('accountId', accountId);
    await next();
  });
}

/** Also lets in whoever signed in with a temporary password. */
export function signedInForNow(sessions: Sessions) {
  return createMiddleware<SignedIn>(async (c, next) => {
    c.set('accountId', await readAccount(c, sessions));
    await next();
  });
}

async function readAccount(c: Context, sessions: Sessions): Promise<number> {
  const accountId = await sessions.accountOf(getCookie(c, 'access_token'));
  if (accountId === undefined) throw new HTTPException(401, { message: 'Not signed in' });
  return accountId;
}

/**
 * The application's pages are of another site, to which browsers send no other cookies. That these have to be
 * secure is no hindrance: browsers trust the loopback address without encryption.
 */
const attributes = { path: '/', httpOnly: true, secure: true, sameSite: 'None' } as const;

/** Without an expiry of their own, so that no browser profile keeps them. */
export function setSessionCookies(c: Context, tokens: SessionTokens): void {
  for (const [name, value] of Object.entries(tokens)) setCookie(c, name, value, attributes);
}

export function deleteSessionCookies(c: Context): void {
  for (const name of ['access_token', 'refresh_token']) deleteCookie(c, name, attributes);
}
