import { createMiddleware } from 'hono/factory';
import { HTTPException } from 'hono/http-exception';

/** Rejects other host names, as protection against DNS rebinding. */
const SERVICE_HOST = /^(127\.0\.0\.1|localhost)(:\d+)?$/;

/**
 * Origins of the application's pages: on Electron, and on Chromium, which serves `app://local` from this
 * port. The port is privileged, so no ordinary program can use it.
 */
const PAGE_ORIGINS = ['app://local', 'http://localhost:759'];

/**
 * Accepts requests only from the application's pages and the service's own. Other web pages on this machine
 * could otherwise use the user's session.
 */
export const knownCallers = createMiddleware(async (c, next) => {
  const host = c.req.header('Host') ?? '';
  const origin = c.req.header('Origin');
  const isKnown = !origin || PAGE_ORIGINS.includes(origin) || origin === `http://${host}`;
  if (!SERVICE_HOST.test(host) || !isKnown) throw new HTTPException(403, { message: 'Only Torvan may call' });
  await next();
});
