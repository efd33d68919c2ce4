// @vitest-environment jsdom
import { act, render } from '@testing-library/react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { QueryProvider } from '#renderer/shared/account/query-client.tsx';
import { openTestPage } from '#renderer/shared/testing/open-test-page.ts';
import { SentImages } from './sent-images.tsx';

test('pictures that could not be loaded appear once the service works again', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  await openTestPage();
  const addresses = new Map<string, string>();
  URL.createObjectURL = (blob) => {
    const address = `blob:${addresses.size}`;
    addresses.set(address, (blob as Blob).type);
    return address;
  };
  URL.revokeObjectURL = (address) => void addresses.delete(address);
  const answer = (id: string) => new Response('', { headers: { 'Content-Type': `image/${id}` } });
  const isAway = vi.fn(() => true);
  vi.stubGlobal('fetch', async (url: string) => {
    const id = url.split('/').at(-1) ?? '';
    return id === 'b' && isAway() ? new Response('', { status: 503 }) : answer(id);
  });
  const { container, unmount } = render(<SentImages ids={['a', 'b']} />, { wrapper: QueryProvider });
  const shown = () => [...container.querySelectorAll('img')].map(({ src }) => addresses.get(src));
  await act(() => vi.advanceTimersByTimeAsync(1000));
  expect(shown()).toEqual(['image/a']);
  expect(container.querySelector('[data-status="error"]')).not.toBeNull();
  isAway.mockReturnValue(false);
  await act(() => vi.advanceTimersByTimeAsync(10_000));
  expect(shown()).toEqual(['image/a', 'image/b']);
  unmount();
  expect(addresses.size).toBe(0);
});
