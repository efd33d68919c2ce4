import { serveStatic } from '@hono/node-server/serve-static';
import type { Context } from 'hono';
import { HTTPException } from 'hono/http-exception';

/** Serves uploaded content with a sandbox policy, so that its scripts can't act as a page of the service. */
export function serveStoredFile(c: Context, path: string, contentType: string) {
  c.header('Content-Security-Policy', 'sandbox');
  const notFound = async () => {
    throw new HTTPException(404, { message: 'The file is gone' });
  };
  return serveStatic({ path, onFound: () => c.header('Content-Type', contentType) })(c, notFound);
}
