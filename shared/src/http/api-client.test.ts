/*
 * Runs the client against a real HTTP server on the local machine, so that headers, streaming and
 * broken connections behave as in use. The server records each request in `requests` and lets
 * `answer` respond. Both are reset before each test, and a test replaces `answer` before it sends
 * anything.
 */
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { APIClient } from './api-client.ts';

let answer: (response: ServerResponse) => void;
let requests: IncomingMessage[];
let client: APIClient;

const server = createServer((request, response) => {
  requests.push(request);
  answer(response);
});
beforeAll(async () => {
  // Port 0 lets the system choose a free port, which is only known once the server listens.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  client = new APIClient(`http://127.0.0.1:${(server.address() as AddressInfo).port}/v1`);
});
afterAll(() => {
  server.close();
});
beforeEach(() => {
  requests = [];
  answer = (response) => response.end('{}');
});

test.each([
  ['/x', { a: [1, 2], b: 'c d' }, '/v1/x?a=1&a=2&b=c+d'],
  ['/x?y=1', { a: 1 }, '/v1/x?y=1'],
])('%s with %j requests %s', async (path, searchParams, url) => {
  await client.get(path, { searchParams });
  expect(requests[0]).toMatchObject({ url, method: 'GET', headers: { 'content-type': 'application/json' } });
});

test('leaves the content type of a form to `fetch`', async () => {
  await client.postFormData('/x', new FormData());
  expect(requests[0]?.headers['content-type']).toMatch(/^multipart\/form-data; boundary=/);
});

// Status 204 counts as success, so the error comes from parsing the empty body. Its `url` is the
// path, while a network error has the full address.
test('a refusal, an empty answer and a network error are different errors', async () => {
  answer = (response) => response.writeHead(409, 'Conflict').end('{"detail":"taken"}');
  const url = `${client.baseURL}/x`;
  await expect(client.post('/x', {})).rejects.toMatchObject({
    status: 409,
    details: { detail: 'taken' },
    url,
  });
  answer = (response) => response.writeHead(204).end();
  await expect(client.delete('/x')).rejects.toMatchObject({
    code: ['APIClient', 'JsonParse'],
    meta: { url: '/x', method: 'DELETE', status: 204 },
  });
  answer = (response) => response.destroy();
  await expect(client.get('/x')).rejects.toMatchObject({ code: ['APIClient', 'Network'], meta: { url } });
});

// This server ignores the `Range` header and sends all 100 bytes, so the client itself must stop
// at 12.
test('reads only the beginning of a file, whatever the service sends', async () => {
  answer = (response) =>
    response.writeHead(200, { 'content-type': 'text/csv', 'x-rows': '10' }).end('0123456789'.repeat(10));
  let rows: string | null = null;
  const onResponseHeaders = (headers: Headers) => {
    rows = headers.get('x-rows');
  };
  const blob = await client.getBlob('/x', { maxBytes: 12, onResponseHeaders });
  expect([await blob.text(), blob.type, rows]).toEqual(['012345678901', 'text/csv', '10']);
  expect(requests[0]?.headers.range).toBe('bytes=0-11');
  expect((await client.getBlob('/x')).size).toBe(100);
});

// The empty list of requests shows that the check runs before `fetch`.
test.each([0, 1.5, -1])('a limit of %d bytes is refused before anything is sent', async (maxBytes) => {
  await expect(client.getBlob('/x', { maxBytes })).rejects.toThrow('파일 읽기 상한은 양의 정수여야 합니다.');
  expect(requests).toEqual([]);
});

test('yields events while the answer is still arriving', async () => {
  // The answer is never ended, so a client that waited for the whole body would hang here.
  answer = (response) => response.write('data: 1\n\n');
  const events = await client.postAndGetSSE('/x', {});
  expect(await events.next()).toEqual({ done: false, value: 1 });
  await events.return();
  expect(requests[0]?.headers.accept).toBe('text/event-stream');
});
