import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { ProxiedConnections } from '../../core/net/proxied-connections.ts';
import { createProxiedFetch } from '../../core/net/proxied-fetch.ts';
import { OgMetadataFetcher } from './og-metadata-fetcher.ts';

const answers: Record<string, (response: ServerResponse) => void> = {
  '/moved': (response) => response.writeHead(302, { location: '/dir/page' }).end(),
  '/dir/page': (response) =>
    response
      .writeHead(404, { 'content-type': 'text/html' })
      .end('<meta property="og:image" content="a.png">'),
  // "한똠" in code page 949.
  '/korean': (response) =>
    response
      .writeHead(200, { 'content-type': 'text/html' })
      .end(
        Buffer.concat([Buffer.from('<meta charset="euc-kr"><title>'), Buffer.from([0xc7, 0xd1, 0x8c, 0x63])]),
      ),
  '/endless': (response) => {
    response.writeHead(200, { 'content-type': 'text/html' });
    response.write('<title>Endless</title>');
    const write = () => {
      while (!response.destroyed && response.write('x'.repeat(65536)));
    };
    response.on('drain', write);
    write();
  },
  '/untyped': (response) => response.end('<title>Untyped</title>'),
  '/film': (response) => response.writeHead(200, { 'content-type': 'video/mp4' }).end('<title>Film</title>'),
  '/broken': (response) => response.destroy(),
};
const server = createServer((request, response) => answers[request.url ?? '']?.(response));
const ask = vi.fn(createProxiedFetch(new ProxiedConnections()));
const fetcher = new OgMetadataFetcher(ask);
let address: string;

beforeAll(async () => {
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
afterAll(() => {
  server.closeAllConnections();
  server.close();
});
test('follows redirects, also to an error page', async () => {
  expect(await fetcher.fetch(`${address}/moved`)).toMatchObject({ image: `${address}/dir/a.png` });
});

test.each([
  ['/korean', '한똠'],
  ['/endless', 'Endless'],
  ['/untyped', 'Untyped'],
  ['/film', undefined],
  ['/broken', undefined],
])('%s has the title %s', async (path, title) => {
  expect((await fetcher.fetch(address + path))?.title).toBe(title);
});

test.each(['ftp://site.example/a', 'file:///etc/hosts', 'http://machine/a', 'no address'])(
  '%s is not asked for',
  async (url) => {
    ask.mockClear();
    expect(await fetcher.fetch(url)).toBeNull();
    expect(ask).not.toHaveBeenCalled();
  },
);
