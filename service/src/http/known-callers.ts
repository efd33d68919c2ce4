import { createMiddleware } from 'hono/factory';
import { HTTPException } from 'hono/http-exception';

/** A web site can give this machine a name of its own, by which browsers take the service for a part of it. */
const SERVICE_HOST = /^(127\.0\.0\.1|localhost)(:\d+)?$/;

/**
 * Of the application's pages: on Electron, and on another Chromium, which shows `app://local` as this port. Only the
 * machine's administrator could let another program listen there.
 */
const PAGE_ORIGINS = ['app://local', 'http://localhost:759'];

/**
 * Answers the application's pages and the few that the service shows itself. Any other, on this machine too, could sign
 * in as anyone and read along.
 */
export const knownCallers = createMiddleware(async (c, next) => {
  const host = c.req.header('Host') ?? '';
  const origin = c.req.header('Origin');
  const isKnown = !origin || PAGE_ORIGINS.includes(origin) || origin === `http://${host}`;
  if (!SERVICE_HOST.test(host) || !isKnown) throw new HTTPException(403, { message: 'Only Torvan may call' });
  await next();
});
