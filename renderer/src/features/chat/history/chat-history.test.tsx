// @vitest-environment jsdom
import '#renderer/shared/testing/clean-dom.ts';
import { act, fireEvent, render, renderHook, screen, waitFor } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import i18next from 'i18next';
import { beforeEach, expect, test, vi } from 'vitest';
import { importCanvases } from '#renderer/features/canvas/open-canvases.ts';
import { projectIdAtom } from '#renderer/features/project/project.ts';
import { QueryProvider } from '#renderer/shared/account/query-client.tsx';
import { pageStore } from '#renderer/shared/page-store.ts';
import { openTestPage } from '#renderer/shared/testing/open-test-page.ts';
import { ChatHistoryPanel } from './chat-history-panel.tsx';
import { ChatHistoryRenameInput } from './chat-history-rename-input.tsx';
import { useChatHistoryPanel } from './use-chat-history-panel.ts';

beforeEach(async () => {
  await openTestPage();
});

test('if the list can’t be loaded, an error is shown until that succeeds', async () => {
  pageStore.set(projectIdAtom, 1);
  const answer = vi.fn(async () => Response.json({}, { status: 500 }));
  vi.stubGlobal('fetch', answer);
  render(<ChatHistoryPanel onClose={() => {}} />, { wrapper: QueryProvider });
  const retry = await screen.findByRole('button', { name: i18next.t('common:retry') });
  const { promise, resolve } = Promise.withResolvers<Response>();
  answer.mockReturnValueOnce(promise);
  await userEvent.click(retry);
  const busy = await screen.findByRole<HTMLButtonElement>('button', {
    name: i18next.t('chat:historyReloading'),
  });
  expect(busy.disabled).toBe(true);
  resolve(Response.json({ conversations: [] }));
  await waitFor(() => expect(screen.queryByRole('alert')).toBeNull());
});

test('the confirmation for deleting a conversation knows whether canvases are deleted too', async () => {
  pageStore.set(projectIdAtom, 1);
  const updated_at = new Date().toISOString();
  const canvases = [{ canvas_id: 7, title: 'Letter', updated_at }];
  const conversations = [
    { id: 1, title: 'With a canvas', updated_at, canvases },
    { id: 2, title: 'Without', updated_at, canvases: [] },
  ];
  vi.stubGlobal('fetch', async () => Response.json({ conversations }));
  const { result } = renderHook(() => useChatHistoryPanel({ onClose() {} }), { wrapper: QueryProvider });
  await waitFor(() => expect(result.current.chatRooms).toHaveLength(2));
  act(() => result.current.startDeleting('1'));
  expect(result.current.losesCanvases).toBe(true);
  act(() => result.current.startDeleting('2'));
  expect(result.current.losesCanvases).toBe(false);
});

test('deleting a conversation also closes its canvases', async () => {
  const forgetConversation = vi.spyOn(await importCanvases(), 'forgetConversation').mockReturnValue();
  vi.stubGlobal('fetch', async () => Response.json({ conversations: [] }));
  const { result } = renderHook(() => useChatHistoryPanel({ onClose() {} }), { wrapper: QueryProvider });
  act(() => result.current.startDeleting('7'));
  expect(forgetConversation).not.toHaveBeenCalled();
  act(() => void result.current.confirmDeleting());
  await waitFor(() => expect(forgetConversation).toHaveBeenCalledExactlyOnceWith('7'));
});

test.each([
  [' New ', 'Enter', ['New'], 0],
  ['Old ', 'Enter', [], 1],
  ['  ', 'Enter', [], 1],
  ['New', 'Escape', [], 1],
])('the title %j, ended by %s', (text, key, saved, canceled) => {
  const onSave = vi.fn();
  const onCancel = vi.fn();
  render(<ChatHistoryRenameInput title="Old" onSave={onSave} onCancel={onCancel} />);
  const field = screen.getByRole('textbox');
  fireEvent.change(field, { target: { value: text } });
  // This Enter only completes a Korean syllable.
  fireEvent.keyDown(field, { key: 'Enter', isComposing: true });
  expect([onSave, onCancel].some(({ mock }) => mock.calls.length > 0)).toBe(false);
  fireEvent.keyDown(field, { key });
  expect(onSave.mock.calls.flat()).toEqual(saved);
  expect(onCancel).toHaveBeenCalledTimes(canceled);
});
