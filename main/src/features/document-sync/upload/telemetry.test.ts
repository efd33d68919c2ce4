/*
 * Runs three overlapping uploads through the shared telemetry on a fake clock and checks the
 * single event that comes out. One upload arrives, one is refused and one is put off without ever
 * being started, so that each way of ending shows up in the sums.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { diagnosticsLogger } from '../../../core/diagnostics/logger.ts';
import { type UploadResult, uploadBatchTelemetry } from './telemetry.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('uploads that overlap are told of together, once the last one has ended', () => {
  const payloads: unknown[] = [];
  vi.spyOn(diagnosticsLogger, 'log').mockImplementation(({ payload }) => void payloads.push(payload));
  const begin = (path: string, size: number) =>
    uploadBatchTelemetry.begin(
      { path, size, mtimeMs: 1 },
      { maxConcurrentUploads: 4, maxBytesInFlight: 100 },
    );
  const results: UploadResult[] = [
    { attempts: 3, statusCode: 204 },
    { attempts: 1, statusCode: 403 },
    { attempts: 0, statusCode: null, errorKind: 'unstable_file_changed', deferred: true },
  ];
  const [sent, refused, changed] = [begin('docs/a.pdf', 5000), begin('b.pdf', 10), begin('c', 10)];
  vi.advanceTimersByTime(100);
  uploadBatchTelemetry.start(sent);
  uploadBatchTelemetry.start(refused);
  // They end at 400, 700 and 1000 ms, in reverse order of their beginning; `at(-1 - index)` walks
  // the results backwards to match.
  for (const [index, token] of [changed, refused, sent].entries()) {
    expect(payloads).toEqual([]);
    vi.advanceTimersByTime(300);
    uploadBatchTelemetry.finish(token, results.at(-1 - index) as UploadResult);
  }
  // The two started files waited 100 ms each and uploaded for 900 and 600 ms; the third has 400 ms
  // of upload time and no waiting. So `queueShare` is 200 / 2100, about 0.095.
  expect(payloads).toMatchObject([
    {
      ...{ submitted: 3, completed: 1, failed: 1, deferred: 1, bytes: 5000, retryCount: 2 },
      ...{ durationMs: 1000, throughputBps: 5000, avgMbps: 0.04, avgMs: 700, maxMs: 1000 },
      ...{ queueP50Ms: 100, uploadP50Ms: 600, uploadP95Ms: 900, queueShare: 0.095 },
      ...{ activeMax: 2, queuedMax: 3, concurrencyUtilization: 0.5, maxBytesInFlight: 100 },
      longest: [{ name: 'a.pdf', uploadMs: 900 }, { name: 'b.pdf' }, { name: 'c', queueMs: 0 }],
      failureKinds: { 403: 1, unstable_file_changed: 1 },
      failureSamples: [{ name: 'c' }, { name: 'b.pdf', statusCode: 403 }],
      extensions: { pdf: 2, no_extension: 1 },
    },
  ]);
});
