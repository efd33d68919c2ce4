import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { BrowserWindow, session, type WebContents } from 'electron';
import { afterAll, beforeAll } from 'vitest';

const PARTITION = 'persist:test';

const bodies: Record<string, string> = {
  '/frames.html': '<iframe src="plain.html"></iframe>',
  '/stopping.html': '<script>stop()</script>',
  '/endless.html': '<img src="endless.png">',
  '/talking.html': '<script>parent.postMessage(document.title, "*")</script>',
};

/** A site of another origin. */
export const foreignSite = {
  address: '',
  /** Paths of all requests. */
  requested: [] as string[],
};

const server = createServer((request, response) => {
  foreignSite.requested.push(request.url ?? '');
  const isRedirect = request.url === '/redirect';
  response.writeHead(isRedirect ? 302 : 200, { 'content-type': 'text/html', location: '/elsewhere' });
  response.end('<title>Foreign</title>');
});

/** Serves test pages under a custom scheme and from another site. Their titles are their paths. */
export function withPages(): void {
  beforeAll(async () => {
    session.fromPartition(PARTITION).protocol.handle('app', ({ url }) => {
      const { pathname } = new URL(url);
      if (pathname === '/endless.png') return new Promise(() => {});
      const headers = {
        'content-type': 'text/html',
        'content-security-policy': `default-src 'self' 'unsafe-inline'; frame-src 'self' app://other ${foreignSite.address}`,
      };
      return new Response(`<!doctype html><title>${pathname}</title>${bodies[pathname] ?? ''}`, { headers });
    });
    server.listen(0, '127.0.0.1');
    await once(server, 'listening');
    foreignSite.address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  });

  afterAll(() => {
    server.close();
    server.closeAllConnections();
  });
}

export async function openTestPage(url = 'app://local/plain.html', preload?: string): Promise<WebContents> {
  const { webContents } = new BrowserWindow({ webPreferences: { partition: PARTITION, preload } });
  await webContents.loadURL(url);
  return webContents;
}
