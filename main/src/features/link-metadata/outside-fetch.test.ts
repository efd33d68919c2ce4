import dns from 'node:dns';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { networkInterfaces } from 'node:os';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { createOutsideFetch } from './outside-fetch.ts';

/** What reaches this machine, directly or as its proxy. */
const asked: string[] = [];
const server = createServer(({ url = '' }, response) => {
  asked.push(url);
  if (url.includes('/redirect?')) response.writeHead(302, { location: url.split('?')[1] }).end();
  else response.end('page');
});
let port: number;
beforeAll(async () => {
  await new Promise<void>((resolve) => server.listen(0, resolve));
  port = (server.address() as AddressInfo).port;
});
beforeEach(() => {
  asked.length = 0;
});
afterAll(() => {
  server.closeAllConnections();
  server.close();
});

/** Each look-up gives the next address, and then the last one again. */
function resolveTo(...addresses: string[]) {
  vi.spyOn(dns, 'lookup').mockImplementation(((
    _host: string,
    _options: unknown,
    answer: (...found: unknown[]) => void,
  ) => {
    const address = addresses.length > 1 ? addresses.shift() : addresses[0];
    answer(null, [{ address, family: address?.includes(':') ? 6 : 4 }]);
  }) as never);
}

test.each([
  'http://127.0.0.1',
  'http://2130706433',
  'http://[::1]',
  'http://[::ffff:127.0.0.1]',
  'http://localhost',
])('%s is not asked', async (address) => {
  await expect(createOutsideFetch()(`${address}:${port}/`)).rejects.toThrow('not on the public web');
  expect(asked).toEqual([]);
});

test.each([
  ...['10.1.2.3', '100.64.0.1', '169.254.169.254', '172.20.0.1', '192.168.0.7', '255.255.255.255'],
  ...['fd00::1', 'fe80::1', 'ff02::1', '64:ff9b::a00:1', '2002:7f00:1::', '2001:0:1::'],
  ...Object.values(networkInterfaces()).flatMap((all = []) => all.map(({ address }) => address)),
])('a name that leads to %s is not asked', async (address) => {
  resolveTo(address);
  const viaProxy = createOutsideFetch(async () => `PROXY 127.0.0.1:${port}`);
  for (const fetch of [createOutsideFetch(), viaProxy])
    await expect(fetch('http://inside.example/')).rejects.toThrow('not on the public web');
  expect(asked).toEqual([]);
});

test('a name that leads inside only once it is connected to is not asked', async () => {
  resolveTo('93.184.215.14', '127.0.0.1');
  await expect(createOutsideFetch()(`http://moving.example:${port}/`)).rejects.toThrow('public web');
  expect(asked).toEqual([]);
});

test('pages of the web are read, but no redirect leads inside', async () => {
  resolveTo('93.184.215.14');
  const fetch = createOutsideFetch(async () => `PROXY 127.0.0.1:${port}`);
  expect(await (await fetch('http://a.example/redirect?http://b.example/')).text()).toBe('page');
  const leadingInside = `http://a.example/redirect?http://127.0.0.1:${port}/secret`;
  await expect(fetch(leadingInside)).rejects.toThrow('not on the public web');
  expect(asked).toEqual(['http://a.example/redirect?http://b.example/', 'http://b.example/', leadingInside]);
});
