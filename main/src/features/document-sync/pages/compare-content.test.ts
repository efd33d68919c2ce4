import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { compareContent } from './compare-content.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const never = () => new Promise<never>(() => {});
const late = () => new Promise<string>((resolve) => setTimeout(resolve, 2000, 'file'));

test.each([
  ['whose drive is silent', never, never, { isSame: true }],
  ['that has gone', async () => undefined, never, { isSame: false }],
  ['that has changed and takes long to read', async () => 'file', never, { isSame: false }],
  ['that is found late', late, async () => 'new', { isSame: false, current: 'new' }],
  ['that has not changed', async () => 'file', async () => 'old', { isSame: true, current: 'old' }],
])('somebody who waits is told of a file %s', async (_name, find, read, expected) => {
  const comparing = compareContent<string>('old', { find, read });
  await vi.advanceTimersByTimeAsync(5000);
  expect(await comparing).toEqual(expected);
});
