import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { createRenderingReader } from './rendering-reader.ts';

const fetchStub = vi.fn<(url: string, init?: RequestInit) => Promise<Response>>();
const addressOf = (name: string) => `./proxy?url=${encodeURIComponent(name)}`;

beforeEach(() => {
  fetchStub.mockReset();
  vi.stubGlobal('fetch', fetchStub);
});

test('a link that has run out is renewed once for all that wait, and then used', async () => {
  fetchStub.mockImplementation(
    async (url) => new Response('part', { status: url.includes('old') ? 403 : 200 }),
  );
  const renewRenderUrl = vi.fn(async () => 'http://s/new');
  const read = createRenderingReader({ renderUrl: 'http://s/old', renewRenderUrl });
  const parts = await Promise.all([read(), read(), read()]);
  expect(parts.map(({ status }) => status)).toEqual([200, 200, 200]);
  await read();
  expect(renewRenderUrl).toHaveBeenCalledTimes(1);
  expect(fetchStub.mock.calls.at(-1)?.[0]).toBe(addressOf('http://s/new'));
});

test('a link that could not be renewed is renewed by whoever reads on', async () => {
  fetchStub.mockImplementation(
    async (url) => new Response('part', { status: url.includes('old') ? 403 : 200 }),
  );
  const renewRenderUrl = vi
    .fn(async () => 'http://s/new')
    .mockRejectedValueOnce(new Error('The service is away'));
  const read = createRenderingReader({ renderUrl: 'http://s/old', renewRenderUrl });
  const first = await Promise.allSettled([read(), read()]);
  expect(first.map(({ status }) => status)).toEqual(['rejected', 'rejected']);
  expect(await (await read()).text()).toBe('part');
  expect(renewRenderUrl).toHaveBeenCalledTimes(2);
});

test.each([
  ['gone', 404, async () => 'http://s/new'],
  ['closed for good', 403, async () => 'http://s/old'],
  ['not to be renewed', 403, undefined],
])('a document that is %s is a failure', async (_how, status, renewRenderUrl) => {
  fetchStub.mockImplementation(async () => new Response('', { status }));
  await expect(createRenderingReader({ renderUrl: 'http://s/old', renewRenderUrl })()).rejects.toThrow(
    `${status}`,
  );
});

test('a service that starts again is waited for, one that keeps silent is not', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  fetchStub.mockResolvedValueOnce(new Response('', { status: 502 })).mockResolvedValue(new Response('text'));
  const read = createRenderingReader({ renderUrl: 'http://s/x' });
  const answer = read();
  await vi.advanceTimersByTimeAsync(5000);
  expect(await (await answer).text()).toBe('text');

  fetchStub.mockImplementation(
    (_url, init) =>
      new Promise((_resolve, reject) => {
        init?.signal?.addEventListener('abort', () => reject(init.signal?.reason));
      }),
  );
  const silent = expect(read()).rejects.toThrow();
  await vi.advanceTimersByTimeAsync(60_000);
  await silent;
});

test('what the page holds itself needs no way around', async () => {
  fetchStub.mockImplementation(async () => new Response(''));
  await createRenderingReader({ renderUrl: 'blob:x' })();
  expect(fetchStub.mock.calls.map(([url]) => url)).toEqual(['blob:x']);
});
