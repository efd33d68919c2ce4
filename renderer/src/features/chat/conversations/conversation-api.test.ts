// @vitest-environment jsdom
import { renderHook, waitFor } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { QueryProvider, queryClient } from '#renderer/shared/account/query-client.tsx';
import { openTestPage } from '#renderer/shared/testing/open-test-page.ts';
import { useGetConversations, useMoveConversation } from './conversation-api.ts';

test('the order of conversations is restored if moving them fails', async () => {
  await openTestPage();
  const conversations = [1, 2, 3].map((id) => ({ id, title: '', canvases: [] }));
  const refusals = [1, 2].map(() => Promise.withResolvers<Response>());
  const waiting = refusals.values();
  vi.stubGlobal('fetch', async (url: string) =>
    url.endsWith('/move') ? waiting.next().value?.promise : Response.json({ conversations }),
  );
  const onError = vi.fn();
  const { result } = renderHook(
    () => ({ list: useGetConversations({ projectId: 1 }), move: useMoveConversation({ onError }) }),
    { wrapper: QueryProvider },
  );
  const order = () => result.current.list.data?.conversations.map(({ id }) => id).join();
  await waitFor(() => expect(order()).toBe('1,2,3'));
  for (const id of ['3', '2']) result.current.move.mutate({ id, target_id: 1, position: 'before' });
  await waitFor(() => expect(order()).toBe('3,2,1'));
  for (const { resolve } of refusals) resolve(Response.json({}, { status: 500 }));
  await waitFor(() => expect(queryClient.isMutating()).toBe(0));
  expect(order()).toBe('1,2,3');
});
