/*
 * These tests replace `console.log` with a recorder and run on fake timers, so both the printed
 * lines and the quiet period can be checked exactly.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { DedupeConsoleLogger } from './dedupe-console-logger.ts';

let printed: unknown[][];
let logger: DedupeConsoleLogger;

beforeEach(() => {
  vi.useFakeTimers();
  printed = [];
  vi.spyOn(console, 'log').mockImplementation((...args) => printed.push(args));
  logger = new DedupeConsoleLogger();
});
afterEach(() => {
  vi.useRealTimers();
});

test('a burst is printed as its first message and one summary', () => {
  for (const data of [1, { a: 2 }, 'c']) {
    logger.log('scan', data, 1000);
    // Each call restarts the delay: the last one, at 400 ms, moves the summary to 1400 ms, which
    // the further 800 ms reach.
    vi.advanceTimersByTime(200);
  }
  expect(printed).toEqual([['scan', 1]]);
  vi.advanceTimersByTime(800);
  expect(printed.slice(1)).toEqual([['scan...'], ['scan', '2개 중복 ({"a":2}, "c")']]);
  logger.log('scan', 4, 1000);
  expect(printed.at(-1)).toEqual(['scan', 4]);
});

test('without a delay repeats are printed on flush, and long messages are truncated', () => {
  const loop: unknown[] = [];
  loop.push(loop);
  // The array contains itself, so it has no JSON and is only counted. The long text is cut and
  // fills the buffer, so the last message is only counted too.
  for (const data of ['first', loop, 'x'.repeat(5000), 'counted only']) logger.log('scan', data);
  vi.runAllTimers();
  expect(printed).toHaveLength(1);
  logger.flushAll();
  expect(printed.at(-1)).toEqual(['scan', `3개 중복 ("${'x'.repeat(1999)}...(truncated))`]);
});
