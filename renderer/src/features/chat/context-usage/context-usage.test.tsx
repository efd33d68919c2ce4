// @vitest-environment jsdom
import '#renderer/shared/testing/clean-dom.ts';
import { act, render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { expect, test } from 'vitest';
import { viewingChatIdAtom } from '#renderer/features/layout/viewing-chat.ts';
import { QueryProvider, queryClient } from '#renderer/shared/account/query-client.tsx';
import { pageStore } from '#renderer/shared/page-store.ts';
import { openTestPage } from '#renderer/shared/testing/open-test-page.ts';
import type { ModelUsage } from '#shared/service-api/conversations.ts';
import { CONVERSATION_QUERY_KEY } from '../conversations/conversation-api.ts';
import { ContextUsage } from './context-usage.tsx';

const usage: ModelUsage = { input_tokens: 8000, output_tokens: 100, measured_at: '2027-01-04T09:00:00.000Z' };

function show(latest: ModelUsage): void {
  const messages = [{ role: 'assistant', content: 'In May.', usage: latest }];
  queryClient.setQueryData(CONVERSATION_QUERY_KEY('1'), { id: 1, title: '', messages });
}

test('the context is measured where the server of a model tells its size', async () => {
  await openTestPage('en');
  show(usage);
  pageStore.set(viewingChatIdAtom, '1');
  render(<ContextUsage />, { wrapper: QueryProvider });
  expect(screen.queryByRole('button')).toBeNull();
  act(() => show({ ...usage, context_tokens: 32_000, is_compacted: true }));
  await userEvent.click(await screen.findByRole('button', { name: 'Context usage: 25% used (75% left)' }));
  const { textContent } = screen.getByRole('dialog');
  expect(textContent).toMatch(/8,000 \/ 32,000 tokens used.*Context compacted$/);
});
