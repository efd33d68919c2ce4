/*
 * Drives a HashCacheSummary under fake timers and collects the payloads that reach the diagnostics
 * logger. The tests can so check both when a burst is told and which figures it carries, without
 * really waiting.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { diagnosticsLogger } from '../../../../core/diagnostics/logger.ts';
import { HashCacheSummary } from './cache-summary.ts';

const entry = { path: 'docs/a.pdf', size: 3, mtimeMs: 10.25 };
let payloads: unknown[];

beforeEach(() => {
  vi.useFakeTimers();
  payloads = [];
  vi.spyOn(diagnosticsLogger, 'log').mockImplementation(({ payload }) => void payloads.push(payload));
});
afterEach(() => void vi.useRealTimers());

test('a burst is told once it has paused', () => {
  const summary = new HashCacheSummary();
  // Three hits of 2 ms and one miss of 6 ms make 12 ms over 4 lookups: 3 ms on average, and a hit
  // ratio of 3 / 4.
  for (let index = 0; index < 3; index++) summary.recordHit(2);
  const previous = { ...entry, hash: '', size: 1, mtimeMs: 10 };
  summary.recordMiss(entry, { status: 'miss', reason: 'size_and_mtime_changed', previous }, 6);
  vi.advanceTimersByTime(200);
  for (let index = 0; index < 25; index++) summary.recordForced(entry);
  vi.advanceTimersByTime(200);
  // The forced hashes restarted the wait 200 ms ago, so the first records are still held back with
  // them.
  expect(payloads).toEqual([]);
  vi.runAllTimers();
  expect(payloads).toMatchObject([
    {
      requested: 29,
      rehashed: 26,
      lookupAvgMs: 3,
      lookupMaxMs: 6,
      hitRatio: 0.75,
      missReasons: { forced: 25, size_and_mtime_changed: 1 },
      samples: { length: 20, 0: { name: 'a.pdf', delta: { bytes: 2, mtimeMs: 0.25 } } },
      samplesTruncated: true,
    },
  ]);
});

test('forced hashes alone have no hit ratio', () => {
  const summary = new HashCacheSummary();
  // A forced hash does no lookup, so there is nothing to divide by.
  summary.recordForced(entry);
  vi.runAllTimers();
  expect(payloads).toMatchObject([{ hitRatio: null, lookupAvgMs: 0, samplesTruncated: false }]);
});
