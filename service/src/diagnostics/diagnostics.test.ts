import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startTestService, type TestService } from '../testing/start-service.ts';
import { TestClient } from '../testing/test-client.ts';

let service: TestService;
let client: TestClient;
beforeAll(async () => {
  service = await startTestService();
  client = await TestClient.signedIn(service);
});
afterAll(() => service.stop());

const shouldCollect = async () =>
  (await client.get('/core/diagnostics/collection-request')).body.shouldCollect;

function presign(files: object[]) {
  const request = { uploadKind: 'manual', localDate: '2026-03-01', localTime: '09-30-00', files };
  return client.post('/core/diagnostics/uploads/presign', request);
}

test('a requested bundle arrives whole and ends the request', async () => {
  expect(await shouldCollect()).toBe(false);
  await client.post('/dev/diagnostics', { email: service.account.email });
  expect(await shouldCollect()).toBe(true);

  const contents = { 'manifest.json': '{}', 'logs.jsonl.gz': 'compressed' };
  const files = Object.entries(contents).map(([name, text]) => ({ name, bytes: text.length }));
  const { uploadPrefix, targets } = (await presign(files)).body;
  const complete = { uploadKind: 'manual', uploadPrefix };
  for (const [i, content] of Object.values(contents).entries()) {
    expect((await client.post('/core/diagnostics/uploads/complete', complete)).body).toEqual({
      ok: false,
      error: expect.stringContaining(files[i]?.name ?? ''),
    });
    expect((await fetch(targets[i].uploadUrl, { method: 'PUT', body: content })).ok).toBe(true);
  }
  expect((await client.post('/core/diagnostics/uploads/complete', complete)).body).toEqual({ ok: true });
  expect(await shouldCollect()).toBe(false);

  const [upload] = (await client.get('/dev/diagnostics')).body.uploads;
  expect(upload).toMatchObject({ uploadKind: 'manual', isComplete: true });
  expect(await readFile(join(upload.folder, 'logs.jsonl.gz'), 'utf8')).toBe('compressed');
});

test('files stay in their folder, and their addresses cannot be made up', async () => {
  expect((await presign([{ name: '../../service.db', bytes: 1 }])).status).toBe(422);
  const { uploadUrl } = (await presign([{ name: 'manifest.json', bytes: 2 }])).body.targets[0];
  expect((await fetch(`${uploadUrl}x`, { method: 'PUT', body: '{}' })).status).toBe(403);
});

test('a file that is larger than announced is refused, and none of it stays', async () => {
  const { uploadUrl, objectKey } = (await presign([{ name: 'manifest.json', bytes: 1 }])).body.targets[0];
  expect((await fetch(uploadUrl, { method: 'PUT', body: 'x'.repeat(1e6) })).status).toBe(413);
  expect(existsSync(join(service.folder, 'diagnostics', objectKey))).toBe(false);
  expect((await fetch(uploadUrl, { method: 'PUT', body: 'x' })).status).toBe(200);
});
