/*
 * Checks the submitter under fake timers, with a send whose promises are settled by hand. Each
 * call of send adds a promise to the list and the helper settles the latest, so a test decides
 * when a request ends and whether its set counts as taken. The keys passed to send show what went
 * out and in which order.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { type ActiveHashSet, createActiveHashSubmitter } from './hash-set-submitter.ts';

const set = (key: string): ActiveHashSet => ({ projectId: 1, hashes: key.split(','), key });

let answers: PromiseWithResolvers<void>[];
const send = vi.fn((_set: ActiveHashSet) => {
  const answer = Promise.withResolvers<void>();
  answers.push(answer);
  return answer.promise;
});
const accepted = vi.fn();
const sent = () => send.mock.calls.map(([{ key }]) => key);

async function answer(isTaken: boolean) {
  const last = answers.at(-1);
  if (isTaken) last?.resolve();
  else last?.reject(new Error());
  // Lets the promise callbacks run without moving the clock, so a retry timer is set but not yet
  // due.
  await vi.advanceTimersByTimeAsync(0);
}

beforeEach(() => {
  vi.useFakeTimers();
  vi.clearAllMocks();
  answers = [];
  return () => vi.useRealTimers();
});

test('the newest set goes out after the one under way, which nobody hears of any more', async () => {
  const submitter = createActiveHashSubmitter({ send, accepted });
  for (const key of ['a', 'b', 'c']) submitter.submit(set(key));
  // While a is under way, c replaces b, which is therefore never sent.
  expect(sent()).toEqual(['a']);
  await answer(true);
  expect(sent()).toEqual(['a', 'c']);
  expect(accepted).not.toHaveBeenCalled();
  await answer(true);
  expect(accepted.mock.calls).toEqual([[set('c')]]);
});

test('an accepted set is sent again only when it may be out of date', async () => {
  const submitter = createActiveHashSubmitter({ send, accepted });
  submitter.submit(set(''));
  await answer(true);
  submitter.submit(set(''));
  expect(sent()).toEqual(['']);
  submitter.invalidate();
  submitter.submit(set(''));
  expect(sent()).toEqual(['', '']);
});

test('a refused set is tried again with growing waits, and a new one at once', async () => {
  const submitter = createActiveHashSubmitter({ send, accepted });
  submitter.submit(set('a'));
  // The wait doubles up to 16 s; the next would be 32 s and is cut to 30.
  for (const seconds of [1, 2, 4, 8, 16, 30, 30]) {
    await answer(false);
    const attempts = sent().length;
    await vi.advanceTimersByTimeAsync(seconds * 1000 - 1);
    expect(sent()).toHaveLength(attempts);
    await vi.advanceTimersByTimeAsync(1);
    expect(sent()).toHaveLength(attempts + 1);
  }
  await answer(false);
  // Another key clears the waiting timer and puts the delay back to 1 s.
  submitter.submit(set('b'));
  expect(sent().at(-1)).toBe('b');
  await answer(false);
  await vi.advanceTimersByTimeAsync(1000);
  expect(sent().slice(-2)).toEqual(['b', 'b']);
});
