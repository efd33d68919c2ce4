import { expect, test } from 'vitest';
import { createTestConfig } from '../../core/config/testing/test-config.ts';
import { readDocSyncEnvOverrides } from './env-overrides.ts';
import { projectOfSetting, resolveFileFilter, resolvePollingIntervalMs } from './settings.ts';

test.each([
  [null, null, 10_000],
  [1.5, null, 3000],
  [0, null, 0],
  [-5, null, 0],
  [60, 2, 3000],
  [10, 0, 0],
  [10, 7.25, 7250],
  [10, '5', 10_000],
])('%j seconds for all projects and %j for this one are %d ms', (common, own, expected) => {
  const config = createTestConfig({ 'sync.pollingIntervalSec': common, 'project.3.pollingIntervalSec': own });
  expect(resolvePollingIntervalMs(config, 3)).toBe(expected);
});

test('patterns are those of all projects and then the own ones, if they are texts', () => {
  const config = createTestConfig({
    'sync.includePatterns': ['a'],
    'project.3.includePatterns': ['b', 'a'],
    'sync.excludePatterns': ['c', 4],
    'project.3.excludePatterns': ['d'],
  });
  expect(resolveFileFilter(config, 3)).toEqual({ include: ['a', 'b', 'a'], exclude: ['d'] });
});

test.each([
  ['sync.includePatterns', 'all'],
  ['project.12.pollingIntervalSec', 12],
  ['project.x.pollingIntervalSec', undefined],
  ['sync.other', undefined],
])('the setting %s is for %s', (key, expected) => {
  expect(projectOfSetting(key)).toBe(expected);
});

test('the environment sets the pace, where it makes sense', () => {
  const overrides = readDocSyncEnvOverrides({
    TORVAN_DOC_SYNC_BENCH_RUN_ID: ` ${'x'.repeat(130)}`,
    TORVAN_DOC_SYNC_UPLOAD_MAX_FILES: '8',
    TORVAN_DOC_SYNC_UPLOAD_INITIAL_FILES: ' ',
    TORVAN_DOC_SYNC_UPLOAD_MAX_BYTES_IN_FLIGHT: '1.5 GB',
    TORVAN_DOC_SYNC_UPLOAD_WINDOW_MS: '100',
    TORVAN_DOC_SYNC_TICKET_QPS: '2.5',
  });
  expect(overrides).toEqual({
    runId: 'x'.repeat(120),
    upload: { maxConcurrentUploads: 8, maxBytesInFlight: 1_610_612_736 },
    ticket: {},
    invalid: [
      { name: 'TORVAN_DOC_SYNC_UPLOAD_WINDOW_MS', value: '100', reason: '250 이상의 정수 필요' },
      { name: 'TORVAN_DOC_SYNC_TICKET_QPS', value: '2.5', reason: '1 이상의 정수 필요' },
    ],
  });
});

test.each([
  ['512kb', 524_288],
  ['0.4', '1 byte 이상 필요'],
  ['10 KiB', 'bytes, KB, MB, GB 형식 필요'],
])('a size of %s is %j', (text, expected) => {
  const { upload, invalid } = readDocSyncEnvOverrides({ TORVAN_DOC_SYNC_UPLOAD_MAX_BYTES_IN_FLIGHT: text });
  expect(upload.maxBytesInFlight ?? invalid[0]?.reason).toBe(expected);
});
