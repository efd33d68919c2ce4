import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { setImmediate as yieldToEventLoop } from 'node:timers/promises';
import { expect, onTestFinished, test, vi } from 'vitest';
import { exportDiagnosticBundle } from '../export/export-bundle.ts';
import { openDailyLogDb } from '../store/daily-log-db.ts';
import { createTempDirectory } from '../testing/temp-directory.ts';
import { createDisabledUploadBackend, type UploadResult } from './backend.ts';
import { BundleUploader } from './bundle-uploader.ts';

async function createBundle() {
  const directory = createTempDirectory();
  const dbPath = join(directory, 'day.db');
  openDailyLogDb({ dbPath }).close();
  const exportRoot = join(directory, 'exports');
  const bundle = await exportDiagnosticBundle({
    dbPath,
    outputRoot: exportRoot,
    uploadKind: 'manual',
    exportReason: 'manual-request',
    userId: '42',
    appVersion: '1',
    platform: 'darwin',
    localDate: '2025-03-07',
  });
  return { exportRoot, bundle };
}

test('tries six times with increasing delays, then moves the bundle aside', async () => {
  const { exportRoot, bundle } = await createBundle();
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const results: UploadResult[] = [];
  const runRetention = vi.fn(async () => {});
  const uploader = new BundleUploader({
    backend: {
      ...createDisabledUploadBackend(),
      enabled: true,
      reportUploadResult: async (result) => void results.push(result),
    },
    exportRoot,
    now: Date.now,
    logServiceEvent: () => {},
    runRetention,
  });

  await uploader.uploadBundle(bundle, { uploadKind: 'manual', context: { userId: '42' }, attempt: 1 });
  for (const [index, minutes] of [1, 5, 30, 120, 360].entries()) {
    await vi.advanceTimersByTimeAsync(minutes * 60_000 - 1);
    expect(results).toHaveLength(index + 1);
    await vi.advanceTimersByTimeAsync(1);
    // The files are real, so the attempt takes real time.
    while (vi.getTimerCount() === 0 && runRetention.mock.calls.length === 0) await yieldToEventLoop();
  }
  expect(results.map(({ state, attempt, error }) => [state, attempt, error])).toEqual([
    ...[1, 2, 3, 4, 5].map((attempt) => ['retryScheduled', attempt, 'presigned upload target missing']),
    ['failed', 6, 'presigned upload target missing'],
  ]);
  expect(existsSync(join(exportRoot, 'failed', bundle.diagnosticRunId, 'manifest.json'))).toBe(true);
  expect(existsSync(bundle.directoryPath)).toBe(false);
});
