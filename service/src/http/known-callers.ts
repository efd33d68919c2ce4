import { createMiddleware } from 'hono/factory';
import { HTTPException } from 'hono/http-exception';

/** A web site can give this machine a name of its own, by which browsers take the service for a part of it. */
const SERVICE_HOST = /^(127\.0\.0\.1|localhost)(:\d+)?$/;

/** The application's pages, and the few that the service shows itself. */
const PAGE_ORIGIN = /^(app:\/\/local|http:\/\/(127\.0\.0\.1|localhost):\d+)$/;

/** Lets no web site call: in a browser of this machine it could sign in as anyone and read along. */
export const knownCallers = createMiddleware(async (c, next) => {
  const origin = c.req.header('Origin');
  if (!SERVICE_HOST.test(c.req.header('Host') ?? '') || (origin && !PAGE_ORIGIN.test(origin))) {
    throw new HTTPException(403, { message: 'Only Torvan may call' });
  }
  await next();
});
