// @vitest-environment jsdom
import { useQuery } from '@tanstack/react-query';
import { act, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { APIError } from '#shared/http/api-error.ts';
import { hasFailed, QueryProvider, queryClient } from './query-client.tsx';

const read = vi.fn<() => Promise<string>>();
const shown: string[] = [];

function Reader() {
  const query = useQuery({ queryKey: ['list'], queryFn: read, staleTime: Number.POSITIVE_INFINITY });
  shown.push(hasFailed(query) ? 'failed' : (query.data ?? 'loading'));
  return shown.at(-1);
}

beforeEach(() => {
  vi.useFakeTimers();
  read.mockReset();
  queryClient.clear();
  shown.length = 0;
});

afterEach(() => {
  vi.useRealTimers();
});

const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));

test('what could not be read comes by itself once the service works again, and until then stands as failed', async () => {
  read.mockRejectedValue(new APIError(503, 'Service Unavailable'));
  render(<Reader />, { wrapper: QueryProvider });
  await pass(30_000);
  screen.getByText('failed');
  expect(shown.lastIndexOf('loading')).toBeLessThan(shown.indexOf('failed'));
  read.mockResolvedValue('the list');
  await pass(10_000);
  screen.getByText('the list');
});

test('a refusal is no trouble that passes', async () => {
  read.mockRejectedValue(new APIError(403, 'Forbidden'));
  render(<Reader />, { wrapper: QueryProvider });
  await pass(10_000);
  const calls = read.mock.calls.length;
  await pass(60_000);
  expect(read).toHaveBeenCalledTimes(calls);
});
