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
  expect(vi.mocked(window.torvan.app.showConversationNotification).mock.calls).toEqual([
    [{ title, body: action, target, key: `awaiting:${title}` }],
  ]);
  setAwaiting(call, false);
  expect(forget).toHaveBeenCalledWith(title);
  stop();
});
