import type { Session } from 'electron';
import { expect, test, vi } from 'vitest';
import { filterRequests } from './filter-requests.ts';

test.each([
  ['is allowed', async () => true, false],
  ['is refused', async () => false, true],
  ['can’t be checked', () => Promise.reject(new Error('The network has changed')), true],
])('a request that %s is let through or blocked', async (_what, mayLoad, isBlocked) => {
  const onBeforeRequest = vi.fn();
  filterRequests({ webRequest: { onBeforeRequest } } as unknown as Session, mayLoad);
  const answer = await new Promise((resolve) => onBeforeRequest.mock.calls[0]?.[0]({}, resolve));
  expect(answer).toEqual({ cancel: isBlocked });
});
