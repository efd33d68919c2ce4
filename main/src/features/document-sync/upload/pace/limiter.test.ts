import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import {
  AdaptiveUploadLimiter,
  type UploadLimiterOptions,
  type UploadPermit,
  type UploadWindowReport,
} from './limiter.ts';

const MIB = 1024 ** 2;
const success = { statusCode: 204, retryCount: 0, uploadMs: 1000 };

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** Asks for permits and keeps those that were given. */
function startLimiter(options: UploadLimiterOptions = {}) {
  const reports: UploadWindowReport[] = [];
  const limiter = new AdaptiveUploadLimiter({ ...options, onWindow: (report) => reports.push(report) });
  const granted: UploadPermit[] = [];
  const ask = async (...sizes: number[]) => {
    const requests = sizes.map((size) => limiter.acquire({ size }));
    for (const { permit } of requests) void permit.then((given) => granted.push(given));
    await vi.advanceTimersByTimeAsync(0);
    return requests;
  };
  const finish = async (count: number, result = success) => {
    for (const permit of granted.splice(0, count)) limiter.release(permit, result);
    await vi.advanceTimersByTimeAsync(0);
  };
  return { limiter, reports, granted, ask, finish };
}

const small = (count: number) => Array.from({ length: count }, () => 1000);

test('the seventeenth file waits for one of the first sixteen', async () => {
  const { granted, ask, finish, limiter } = startLimiter();
  await ask(...small(17));
  expect(granted).toHaveLength(16);
  await finish(1);
  expect(granted.at(-1)).toMatchObject({ id: 17, activeFilesAtStart: 16, queuedFilesAtStart: 0 });
  const permit = granted[0] as UploadPermit;
  limiter.release(permit, success);
  limiter.release(permit, success);
  expect(limiter.snapshot()).toMatchObject({ activeFiles: 15, activeBytes: 15_000, queuedFiles: 0 });
});

test('a file beyond the byte budget goes alone, overtaken by what fits', async () => {
  const { granted, ask, finish } = startLimiter({ maxBytesInFlight: 100 * MIB });
  await ask(60 * MIB, 200 * MIB, 30 * MIB);
  expect(granted.map(({ entry }) => entry.size / MIB)).toEqual([60, 30]);
  await finish(2);
  expect(granted.map(({ entry }) => entry.size / MIB)).toEqual([200]);
  await ask(1);
  expect(granted).toHaveLength(1);
});

test('a request that was given up leaves no permit taken', async () => {
  const { granted, ask, finish, limiter } = startLimiter({ maxFiles: 1 });
  const [first, second] = await ask(1, 1);
  second?.cancel();
  first?.cancel();
  expect(limiter.snapshot()).toMatchObject({ activeFiles: 1, queuedFiles: 0 });
  await finish(1);
  expect(granted).toEqual([]);
  expect(limiter.snapshot()).toMatchObject({ activeFiles: 0, activeBytes: 0 });
});

describe('the number of files at once', () => {
  /** Runs full windows, each with its own kind of transfers; answers where each led. */
  async function pace(options: UploadLimiterOptions, results: readonly Partial<typeof success>[]) {
    const { reports, granted, ask, finish } = startLimiter(options);
    for (const result of results) {
      await ask(...small(40));
      while (granted.length > 0) {
        await vi.advanceTimersByTimeAsync(result.uploadMs ?? success.uploadMs);
        const windows = reports.length;
        for (let i = granted.length; i > 0 && reports.length === windows; i--)
          await finish(1, { ...success, ...result });
        if (reports.length > windows) break;
      }
    }
    return reports.map(({ from, to, decision, reasons }) => [from, to, decision, ...reasons]);
  }

  test('halves with every window that saw a failure or a second attempt', async () => {
    expect(
      await pace({ minFiles: 2 }, [
        { statusCode: 500 },
        { retryCount: 1 },
        { statusCode: 403 },
        { statusCode: 403 },
      ]),
    ).toEqual([
      [16, 8, 'decrease', 'failure_seen'],
      [8, 4, 'decrease', 'retry_seen'],
      [4, 2, 'decrease', 'failure_seen'],
      [2, 2, 'hold', 'failure_seen'],
    ]);
  });

  test('grows while files wait and every slot is used, up to its limit', async () => {
    expect(await pace({ maxFiles: 17 }, [{}, {}, {}])).toEqual([
      [16, 16, 'hold', 'no_queue_pressure'],
      [16, 17, 'increase', 'queue_pressure_with_full_utilization'],
      [17, 17, 'hold', 'at_max_files'],
    ]);
  });

  test('shrinks when transfers take longer and no more gets through', async () => {
    const windows = await pace({ maxFiles: 16 }, [{ uploadMs: 1000 }, { uploadMs: 1600 }]);
    expect(windows.map(([, to]) => to)).toEqual([16, 15]);
    expect(windows[1]).toContain('latency_regressed_without_throughput_gain');
  });

  test('is judged after a while by few transfers, too', async () => {
    const { reports, ask, finish } = startLimiter({ initialFiles: 4 });
    await ask(...small(4));
    await finish(3);
    await vi.advanceTimersByTimeAsync(5000);
    expect(reports).toEqual([]);
    await finish(1);
    expect(reports).toMatchObject([
      { decision: 'hold', reasons: ['no_queue_pressure'], window: { samples: 4 } },
    ]);
  });
});

test.each([
  [
    { minFiles: 4, maxFiles: 2 },
    { minFiles: 4, maxFiles: 4, targetMaxFiles: 4 },
  ],
  [{ initialFiles: 40 }, { maxFiles: 32, targetMaxFiles: 32 }],
  [
    { maxFiles: 2.9, maxBytesInFlight: 0 },
    { maxFiles: 2, maxBytesInFlight: 1 },
  ],
])('limits %j become %j', (given, expected) => {
  expect(new AdaptiveUploadLimiter(given).snapshot()).toMatchObject(expected);
});
