import { createServer, type IncomingHttpHeaders, type RequestListener } from 'node:http';
import type { AddressInfo } from 'node:net';
import { gzipSync } from 'node:zlib';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { getProxyResponse } from './proxy.ts';

let respond: RequestListener;
let received: IncomingHttpHeaders;
const server = createServer((request, response) => {
  received = request.headers;
  respond(request, response);
});

beforeEach(async () => {
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
});

afterEach(async () => {
  await new Promise((resolve) => server.close(resolve).closeAllConnections());
});

function proxy(target: string, headers: Record<string, string> = {}): Promise<Response> {
  const url = new URL(`app://local/proxy?url=${encodeURIComponent(target)}`);
  return getProxyResponse(url, new Headers(headers), { fetch });
}

function remote(pathAndQuery = '/file'): string {
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}${pathAndQuery}`;
}

test('forwards ranges in both directions, but no credentials', async () => {
  respond = (_request, response) => {
    response.writeHead(206, {
      'content-range': 'bytes 0-2/9',
      'accept-ranges': 'bytes',
      'set-cookie': 'a=b',
    });
    response.end('abc');
  };
  const answer = await proxy(remote(), { range: 'bytes=0-2', cookie: 'a=b', authorization: 'secret' });
  expect([answer.status, await answer.text()]).toEqual([206, 'abc']);
  expect(Object.fromEntries(answer.headers)).toMatchObject({
    'content-range': 'bytes 0-2/9',
    'accept-ranges': 'bytes',
  });
  expect(answer.headers.has('set-cookie')).toBe(false);
  expect(received).toMatchObject({
    range: 'bytes=0-2',
    'accept-encoding': expect.stringContaining('identity'),
  });
  expect([received.cookie, received.authorization]).toEqual([undefined, undefined]);
});

test('omits the length of a compressed body', async () => {
  const body = gzipSync('a'.repeat(1000));
  respond = (_request, response) => {
    response.writeHead(200, { 'content-encoding': 'gzip', 'content-length': body.length }).end(body);
  };
  const answer = await proxy(remote());
  expect([answer.headers.get('content-length'), (await answer.text()).length]).toEqual([null, 1000]);
});

test('passes on a 304 answer', async () => {
  respond = (_request, response) => response.writeHead(304, { etag: '"1"' }).end();
  const answer = await proxy(remote(), { 'if-none-match': '"1"' });
  expect([answer.status, answer.headers.get('etag'), received['if-none-match']]).toEqual([304, '"1"', '"1"']);
});

test('passes on errors completely, and logs the address without its signature', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const body = 'expired '.repeat(10_000);
  respond = (_request, response) => response.writeHead(403).end(body);
  const answer = await proxy(remote('/file?signature=secret'));
  expect([answer.status, await answer.text()]).toEqual([403, body]);
  const [, details] = warn.mock.calls[0] as [string, { target: string; status: number; body: string }];
  expect(details).toMatchObject({ target: remote(), status: 403 });
  expect(details.body.length).toBeLessThan(3000);
});

test("remote scripts and pages don't run with the origin of the application", async () => {
  respond = (_request, response) =>
    response.writeHead(200, { 'content-type': 'text/javascript' }).end('steal()');
  const { headers } = await proxy(remote());
  expect([headers.get('content-type'), headers.get('x-content-type-options')]).toEqual([
    'text/plain',
    'nosniff',
  ]);
  expect(headers.get('content-security-policy')).toContain('sandbox');
});

test.each(['', 'file:///etc/passwd', 'app://local/', '/relative', 'ftp://example.com/a'])(
  '%j is refused',
  async (target) => {
    const answer = await proxy(target);
    expect([answer.status, await answer.text()]).toEqual([400, 'Bad Request (From AppProtocolService)']);
  },
);

test("answers 500 if the remote server can't be reached", async () => {
  respond = (request) => request.socket.destroy();
  expect((await proxy(remote())).status).toBe(500);
});

test('cancels the remote request when the page does', async () => {
  const ended = new Promise<void>((resolve) => {
    respond = (_request, response) => response.once('close', resolve).write('a');
  });
  await (await proxy(remote())).body?.cancel();
  await ended;
});
