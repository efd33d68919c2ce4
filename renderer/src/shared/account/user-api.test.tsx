// @vitest-environment jsdom
import { onlineManager } from '@tanstack/react-query';
import { act, renderHook, waitFor } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';
import { APIError } from '#shared/http/api-error.ts';
import type { User } from '#shared/service-api/accounts.ts';
import '../testing/clean-dom.ts';
import { publishTestBridge } from '../testing/test-bridge.ts';

import { QueryProvider, queryClient } from './query-client.tsx';
import { useAuth } from './use-auth.ts';
import { isGoogleOnlyAccountError, userApi } from './user-api.ts';

const mina: User = { id: 1, email: 'mina@torvan.example', username: 'Mina', is_email_verified: true };
const fetchStub = vi.fn<typeof fetch>();

beforeEach(() => {
  publishTestBridge();
  queryClient.clear();
  vi.stubGlobal('fetch', fetchStub.mockReset());
});

test.each([
  ['cannot be reached', () => Promise.reject(new TypeError('offline'))],
  ['never answers', untilAborted],
])('signing out ends the session here also when the service %s', async (_name, answer) => {
  vi.spyOn(AbortSignal, 'timeout').mockReturnValue(AbortSignal.abort());
  onlineManager.setOnline(false);
  fetchStub.mockImplementation(answer);
  queryClient.setQueryData(userApi.QUERY_KEY, mina);
  const { result } = renderHook(useAuth, { wrapper: QueryProvider });
  act(() => result.current.logout());
  await waitFor(() => expect(window.torvan.auth.clearTokenAndRestart).toHaveBeenCalledOnce());
  onlineManager.setOnline(true);
});

function untilAborted(_url: unknown, init?: RequestInit): Promise<Response> {
  return new Promise((_resolve, reject) => {
    if (init?.signal?.aborted) reject(init.signal.reason);
  });
}

test('a changed profile changes the known user in these fields only', async () => {
  queryClient.setQueryData(userApi.QUERY_KEY, mina);
  fetchStub.mockResolvedValue(Response.json({ user: { username: 'Min' } }));
  const { result } = renderHook(userApi.useUpdateMe, { wrapper: QueryProvider });
  await act(() => result.current.mutateAsync({ username: 'Min' }));
  expect(queryClient.getQueryData(userApi.QUERY_KEY)).toEqual({ ...mina, username: 'Min' });
});

test('a sign-up without a name leaves it out, and an empty answer is a success', async () => {
  fetchStub.mockResolvedValue(new Response(null, { status: 204 }));
  await userApi.sendVerificationEmail({
    receiver_email: mina.email,
    password: 'passphrase',
    username: '',
    language: 'ko',
  });
  expect(JSON.parse(String(fetchStub.mock.calls[0]?.[1]?.body))).toEqual({
    receiver_email: mina.email,
    password: 'passphrase',
    language: 'ko',
  });
});

const googleOnly = { detail: 'This account uses Google login. Please login with Google.' };
test.each([
  [new APIError(400, 'Bad Request', googleOnly), true],
  [new APIError(422, 'Unprocessable', googleOnly), false],
  [new APIError(400, 'Bad Request', googleOnly.detail), false],
  [new APIError(400, 'Bad Request'), false],
  [new Error('offline'), false],
])('%s means an account without a password: %s', (error, expected) => {
  expect(isGoogleOnlyAccountError(error)).toBe(expected);
});
