import { beforeEach, expect, test, vi } from 'vitest';

import { rendererApiClient } from './api-client.ts';

const tryReauth = vi.fn();
const fetchStub = vi.fn<() => Promise<Response>>();

beforeEach(() => {
  vi.stubGlobal('window', { torvan: { auth: { tryReauth: tryReauth.mockReset() } } });
  vi.stubGlobal('fetch', fetchStub.mockReset());
});

function answerWith(...statuses: number[]): void {
  for (const status of statuses)
    fetchStub.mockResolvedValueOnce(new Response(status === 204 ? null : '{}', { status }));
}

test('refused calls are repeated after the main process has renewed the sign-in', async () => {
  answerWith(401, 401, 200, 200);
  tryReauth.mockResolvedValue({ ok: true });
  await expect(Promise.all([rendererApiClient.get('/a'), rendererApiClient.get('/b')])).resolves.toEqual([
    {},
    {},
  ]);
  expect(tryReauth).toHaveBeenCalledOnce();
});

test('a second refusal stands', async () => {
  answerWith(401, 401);
  tryReauth.mockResolvedValue({ ok: true });
  await expect(rendererApiClient.get('/a')).rejects.toMatchObject({ status: 401 });
});

test('a sign-in that cannot be renewed is an error of its own', async () => {
  answerWith(401);
  tryReauth.mockResolvedValue({ ok: false, error: 'no token', code: 'Auth:RefreshTokenMissing' });
  await expect(rendererApiClient.get('/a')).rejects.toMatchObject({
    code: ['APIClient', 'ReauthUnavailable'],
    cause: { message: 'no token', code: ['Auth', 'RefreshTokenMissing'] },
  });
});

test('an empty answer is a success where nobody reads it', async () => {
  answerWith(204, 204);
  await rendererApiClient.deleteWithoutResponse('/a');
  await expect(rendererApiClient.delete('/a')).rejects.toMatchObject({ code: ['APIClient', 'JsonParse'] });
});

test.each(['get', 'patch', 'deleteWithoutResponse'] as const)(
  'an answer to %s that never comes is a failure in the end',
  async (method) => {
    const limit = new AbortController();
    vi.spyOn(AbortSignal, 'timeout').mockReturnValue(limit.signal);
    fetchStub.mockImplementation((...[, init]: unknown[]) => {
      const { signal } = init as RequestInit;
      return new Promise((_resolve, reject) =>
        signal?.addEventListener('abort', () => reject(signal.reason)),
      );
    });
    const options = { signal: new AbortController().signal };
    const answer =
      method === 'patch'
        ? rendererApiClient.patch('/a', {}, options)
        : rendererApiClient[method]('/a', options);
    limit.abort(new Error('too late'));
    await expect(answer).rejects.toMatchObject({ code: ['APIClient', 'Network'] });
  },
);
