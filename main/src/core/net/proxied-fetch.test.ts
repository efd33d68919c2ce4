import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import { ProxiedConnections } from './proxied-connections.ts';
import { createProxiedFetch } from './proxied-fetch.ts';

async function listen(server: Server): Promise<string> {
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  onTestFinished(() => {
    server.closeAllConnections();
    server.close();
  });
  return `127.0.0.1:${(server.address() as AddressInfo).port}`;
}

test('a request goes the way that the system names for its address, also after a redirect', async () => {
  const seen: unknown[] = [];
  const proxy = createServer(({ method, url, headers }, response) => {
    seen.push([method, url, headers.cookie]);
    if (url === 'http://a.test/') response.writeHead(302, { location: 'http://b.test/dir/page' }).end();
    else if (url === 'http://a.test/nothing') response.writeHead(204).end();
    else response.writeHead(404, { 'content-type': 'text/html' }).end('page');
  });
  const way = `PROXY ${await listen(proxy)}`;
  const fetch = createProxiedFetch(new ProxiedConnections(async () => way));
  const answer = await fetch('http://a.test/');
  expect([
    answer.status,
    answer.ok,
    answer.url,
    answer.headers.get('content-type'),
    await answer.text(),
  ]).toEqual([404, false, 'http://b.test/dir/page', 'text/html', 'page']);
  expect((await fetch('http://a.test/nothing')).status).toBe(204);

  seen.length = 0;
  const options = { method: 'POST', headers: { Cookie: 'secret' }, redirect: 'error' } as const;
  await expect(fetch('http://a.test/', options)).rejects.toThrow('Redirected elsewhere');
  expect(seen).toEqual([['POST', 'http://a.test/', 'secret']]);
});

test('a request that takes too long ends, also while its answer arrives', async () => {
  const server = createServer(({ url }, response) => {
    if (url === '/begun') response.write('beginning');
  });
  const address = `http://${await listen(server)}`;
  const fetch = createProxiedFetch(new ProxiedConnections());
  await expect(fetch(`${address}/silent`, { signal: AbortSignal.timeout(50) })).rejects.toThrow();
  const stop = new AbortController();
  const answer = await fetch(`${address}/begun`, { signal: stop.signal });
  stop.abort();
  await expect(answer.text()).rejects.toThrow();
});
