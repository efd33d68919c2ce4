import { once } from 'node:events';
import { request } from 'node:http';
import { text } from 'node:stream/consumers';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { DEVELOPER_CODE, startTestService, type TestService } from './testing/start-service.ts';
import { TestClient } from './testing/test-client.ts';

let service: TestService;
beforeAll(async () => {
  service = await startTestService();
});
afterAll(() => service.stop());

const origin = 'app://local';

test('pages of another origin may call with cookies, and read refusals too', async () => {
  const preflight = await fetch(`${service.address}/users/me`, {
    method: 'OPTIONS',
    headers: {
      Origin: origin,
      'Access-Control-Request-Method': 'PATCH',
      'Access-Control-Request-Headers': 'content-type',
    },
  });
  expect(preflight.ok).toBe(true);
  expect(preflight.headers.get('access-control-allow-methods')).toBe('GET,POST,PUT,PATCH,DELETE');
  expect(preflight.headers.get('access-control-allow-headers')).toBe('content-type,accept,range');

  const refusal = await fetch(`${service.address}/users/me`, { headers: { Origin: origin } });
  for (const { headers } of [preflight, refusal]) {
    expect(headers.get('access-control-allow-origin')).toBe(origin);
    expect(headers.get('access-control-allow-credentials')).toBe('true');
  }
  expect([refusal.status, await refusal.json()]).toEqual([401, { detail: 'Not signed in' }]);

  const mails = await fetch(`${service.address}/dev/mails`, { headers: { Origin: origin } });
  expect(mails.headers.get('access-control-allow-origin')).toBeNull();
});

test.each([
  ['app://local', undefined, 200],
  [undefined, 'localhost', 200],
  ['http://localhost:759', undefined, 200],
  ['http://127.0.0.1:8080', '127.0.0.1:8080', 200],
  ['http://localhost:8080', undefined, 403],
  ['https://elsewhere.example', undefined, 403],
  ['http://127.0.0.1.elsewhere.example:80', undefined, 403],
  ['null', undefined, 403],
  [undefined, 'elsewhere.example', 403],
])('a page of %s that calls the service %s is answered with %i', async (origin, host, status) => {
  const call = request(`${service.address}/auth/google/choose?code=${DEVELOPER_CODE}`, {
    method: 'POST',
    headers: {
      'Content-Type': 'application/x-www-form-urlencoded',
      ...(origin && { Origin: origin }),
      ...(host && { Host: host }),
    },
  });
  const [response] = await once(call.end(`email=${service.account.email}`), 'response');
  expect(response.statusCode).toBe(status);
  expect((await text(response)).includes('access_token=')).toBe(status === 200);
});

test('trouble meets the next calls that match, then things go well again', async () => {
  const client = await TestClient.signedIn(service);
  await client.post('/dev/trouble', { path: '/users/*', times: 2, effect: { kind: 'status', status: 429 } });
  await client.post('/dev/trouble', { method: 'GET', path: '/users/me', delay_ms: 100 });
  expect((await client.get('/users/me')).status).toBe(429);
  expect((await client.patch('/users/me', { username: 'X' })).status).toBe(429);
  const start = performance.now();
  expect((await client.get('/users/me')).status).toBe(200);
  expect(performance.now() - start).toBeGreaterThanOrEqual(95);

  await client.post('/dev/trouble', { path: '/users/me', effect: { kind: 'status', status: 500 } });
  await client.delete('/dev/trouble');
  expect((await client.get('/users/me')).status).toBe(200);
});

test('what would fill the memory is refused', async () => {
  const client = await TestClient.signedIn(service);
  const post = (path: string, body: string | FormData) => client.fetch(path, { method: 'POST', body });
  expect((await post('/projects', JSON.stringify({ project_name: 'x'.repeat(11e6) }))).status).toBe(413);
  const form = new FormData();
  form.append('policy', 'x'.repeat(11e6));
  form.append('file', new Blob(['x']), 'file');
  expect((await post('/storage/documents', form)).status).toBe(403);
  expect((await client.get('/users/me')).status).toBe(200);
});

test.each([
  ['not JSON', 'POST', '/auth/login', '{', 422],
  ['a missing field', 'POST', '/auth/login', '{"email":"a@b.example"}', 422],
  ['an unknown path', 'GET', '/nowhere', undefined, 404],
])('%s is refused with a detail', async (_, method, path, body, status) => {
  const response = await fetch(service.address + path, { method, body });
  expect([response.status, await response.json()]).toEqual([status, { detail: expect.any(String) }]);
});
