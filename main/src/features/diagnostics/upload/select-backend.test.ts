import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { describe, expect, test } from 'vitest';
import { createTempDirectory } from '../testing/temp-directory.ts';
import { createMockUploadBackend } from './directory-backend.ts';
import { createHttpUploadBackend } from './http-backend.ts';
import { readPollInterval, selectUploadBackend } from './select-backend.ts';

const unused = () => Promise.reject(new Error('must not be called'));
const http = { client: { get: unused, post: unused }, fetch: unused };
const context = { userId: '42' };

test.each([
  [{}, true, true],
  [{}, false, false],
  [{ DIAGNOSTIC_LOG_HTTP_ENABLED: '1' }, false, true],
  [{ DIAGNOSTIC_LOG_HTTP_ENABLED: '0' }, true, false],
  [{ DIAGNOSTIC_LOG_HTTP_ENABLED: '0', DIAGNOSTIC_LOG_MOCK_UPLOAD_DIR: '/nowhere' }, false, true],
])(
  'with %j and a build default of %s, uploads are enabled: %s',
  (environment, httpUploadDefault, enabled) => {
    expect(selectUploadBackend({ ...http, httpUploadDefault }, environment).enabled).toBe(enabled);
  },
);

test.each([
  ['250', 250],
  ['0', 60_000],
  ['-5', 60_000],
  ['abc', 60_000],
  [undefined, 60_000],
  ['1e12', 2 ** 31 - 1],
])('an interval of %s polls every %i ms', (text, interval) => {
  expect(readPollInterval({ DIAGNOSTIC_LOG_POLL_INTERVAL_MS: text })).toBe(interval);
});

test('a file that is too large is not uploaded', async () => {
  const path = join(createTempDirectory(), 'large');
  writeFileSync(path, Buffer.alloc(64 * 1024 * 1024 + 1));
  const target = { fileName: 'logs.jsonl.gz', objectKey: 'k', uploadUrl: 'u' };
  await expect(createHttpUploadBackend(http).uploadFile(target, path)).rejects.toThrow(
    'diagnostic upload file too large: 67108865',
  );
});

describe('directory backend', () => {
  const request = {
    requestId: 'r/1',
    expiresAt: '2030-01-01T00:00:00Z',
    reasonCode: 'test',
    mode: 'on-demand',
    includeChannels: ['app'],
    sinceMinutes: 5,
    forceRollover: false,
  };

  test('offers a request to its user until it is claimed', async () => {
    const directory = createTempDirectory();
    const backend = createMockUploadBackend(directory);
    expect(await backend.fetchPendingRequest(context)).toBeUndefined();
    const forOther = { ...request, requestId: 'other', userId: 7 };
    writeFileSync(
      join(directory, 'pending-request.json'),
      JSON.stringify([forOther, { ...request, userId: 42 }]),
    );
    expect(await backend.fetchPendingRequest(context)).toMatchObject({ requestId: 'r/1' });
    await backend.claimRequest('r/1', 'key', context);
    expect(await backend.fetchPendingRequest(context)).toBeUndefined();
    expect(JSON.parse(readFileSync(join(directory, 'claims', 'r_1.json'), 'utf8'))).toMatchObject({
      userId: '42',
    });
  });

  test('ignores invalid requests', async () => {
    const directory = createTempDirectory();
    writeFileSync(
      join(directory, 'pending-request.json'),
      JSON.stringify({ ...request, includeChannels: ['all'] }),
    );
    expect(await createMockUploadBackend(directory).fetchPendingRequest(context)).toBeUndefined();
  });

  test('stores files only in its upload directory', async () => {
    const directory = createTempDirectory();
    const backend = createMockUploadBackend(directory);
    const file = join(directory, 'bundle');
    writeFileSync(file, 'x');
    const { targets } = await backend.presignUpload(
      {
        diagnosticRunId: 'run',
        requestId: '../../r',
        uploadKind: 'manual',
        localDate: '2025-03-07',
        manifestSha256: '',
        files: [{ name: 'manifest.json', bytes: 1, sha256: '' }],
      },
      context,
    );
    const [target] = targets;
    if (!target) throw new Error('no target');
    await backend.uploadFile(target, file);
    expect(target.objectKey).toBe('manual_request=.._.._r_user=42/manifest.json');
    expect(existsSync(join(directory, 'uploads', target.objectKey))).toBe(true);

    mkdirSync(join(directory, 'uploads-of-others'));
    for (const objectKey of ['../bundle', '../uploads-of-others/x']) {
      await expect(backend.uploadFile({ ...target, objectKey }, file)).rejects.toThrow(
        'invalid upload object key',
      );
    }
  });
});
