import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { retry } from './retry.ts';
import { Semaphore } from './semaphore.ts';
import { TokenBucket } from './token-bucket.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('an aborted waiter leaves the queue without affecting others', async () => {
  const semaphore = new Semaphore(1);
  const entered: string[] = [];
  const first = await semaphore.acquire();
  const giveUp = new AbortController();
  const second = semaphore.acquire(giveUp.signal).then(() => entered.push('second'));
  const third = semaphore.acquire().then(() => entered.push('third'));
  giveUp.abort(new Error('gave up'));
  await expect(second).rejects.toThrow('gave up');
  expect(entered).toEqual([]);
  first[Symbol.dispose]();
  await third;
  expect(entered).toEqual(['third']);
});

test('a burst is admitted at once, later calls at the refill rate', async () => {
  const bucket = new TokenBucket({ capacity: 3, refillMs: 100 });
  const startedAt = performance.now();
  const passedAfter: number[] = [];
  const takers = Array.from({ length: 5 }, async () => {
    await bucket.take();
    passedAfter.push(performance.now() - startedAt);
  });
  await vi.runAllTimersAsync();
  await Promise.all(takers);
  expect(passedAfter).toEqual([0, 0, 0, 100, 200]);
  await vi.advanceTimersByTimeAsync(100);
  const again = bucket.take();
  await vi.advanceTimersByTimeAsync(0);
  await expect(again).resolves.toBeUndefined();
});

test('delays double up to the maximum, and the last error is thrown', async () => {
  const startedAt = performance.now();
  const attemptedAfter: number[] = [];
  const outcome = retry(
    async () => {
      attemptedAfter.push(performance.now() - startedAt);
      throw new Error(`attempt ${attemptedAfter.length}`);
    },
    { maxRetries: 4, initialDelayMs: 100, maxDelayMs: 300, isRetryable: () => true },
  );
  const told = expect(outcome).rejects.toThrow('attempt 5');
  await vi.runAllTimersAsync();
  await told;
  expect(attemptedAfter).toEqual([0, 100, 300, 600, 900]);
});

test('aborting cancels the delay before the next attempt', async () => {
  const cancelling = new AbortController();
  const attempt = vi.fn().mockRejectedValue(new Error('no'));
  const options = { maxRetries: 3, initialDelayMs: 1000, maxDelayMs: 1000, isRetryable: () => true };
  const told = expect(retry(attempt, { ...options, signal: cancelling.signal })).rejects.toThrow('stopped');
  await vi.advanceTimersByTimeAsync(500);
  cancelling.abort(new Error('stopped'));
  await told;
  await vi.runAllTimersAsync();
  expect(attempt).toHaveBeenCalledTimes(1);
});
