// @vitest-environment jsdom
import { toast } from 'sonner';
import { expect, test, vi } from 'vitest';
import { setAwaiting } from '#renderer/features/chat/run/awaiting-calls.ts';
import { projectIdAtom } from '#renderer/features/project/project.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { openTestPage } from '#renderer/shared/testing/open-test-page.ts';
import type { ToolCall } from '#shared/service-api/runs.ts';
import { announceAwaiting } from './announce-awaiting.ts';

test.each([
  [false, 'Approval needed', 'View approval request'],
  [true, 'Sign-in needed', 'Open conversation'],
])('who is needed hears what for, in this window and outside of it', async (isSignIn, title, action) => {
  await openTestPage('en');
  vi.spyOn(document, 'hasFocus').mockReturnValue(false);
  const tell = vi.spyOn(toast, 'info');
  const forget = vi.spyOn(toast, 'dismiss');
  pageStore.set(projectIdAtom, 5);
  const stop = announceAwaiting();
  const call = { call_id: title, conversation_id: 1, tool_name: 'computer_click' } as ToolCall;
  setAwaiting(call, true, isSignIn);
  expect(tell.mock.lastCall).toMatchObject([title, { action: { label: action } }]);
  const target = { conversationId: '1', projectId: 5 };
  const { showConversationNotification } = window.torvan.app;
  await vi.waitFor(() => expect(showConversationNotification).toHaveBeenCalled());
  expect(vi.mocked(showConversationNotification).mock.calls).toEqual([
    [{ title, body: action, target, key: `awaiting:${title}` }],
  ]);
  setAwaiting(call, false);
  expect(forget).toHaveBeenCalledWith(title);
  stop();
});

test('who does not want to hear of waiting questions is told in this window alone', async () => {
  await openTestPage('en');
  vi.spyOn(document, 'hasFocus').mockReturnValue(false);
  const tell = vi.spyOn(toast, 'info');
  const { config, app } = window.torvan;
  vi.mocked(config.get).mockResolvedValueOnce({ ok: true, data: false });
  const stop = announceAwaiting();
  const call = (id: string) => ({ call_id: id, conversation_id: 1, tool_name: 'computer_click' }) as ToolCall;
  setAwaiting(call('quiet'), true);
  setAwaiting(call('loud'), true);
  await vi.waitFor(() => expect(app.showConversationNotification).toHaveBeenCalled());
  expect(vi.mocked(app.showConversationNotification).mock.calls).toMatchObject([[{ key: 'awaiting:loud' }]]);
  expect(tell.mock.calls.flatMap(([, options]) => options?.id)).toEqual(
    expect.arrayContaining(['quiet', 'loud']),
  );
  stop();
});
