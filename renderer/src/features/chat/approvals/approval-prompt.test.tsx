// @vitest-environment jsdom
import '#renderer/shared/testing/clean-dom.ts';
import { act, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { viewingChatIdAtom } from '#renderer/features/layout/viewing-chat.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { ApprovalPrompt } from './approval-prompt.tsx';
import {
  type ApprovalRequest,
  registerApprovalDecider,
  setApprovalSourceItems,
} from './approval-registry.ts';

const decide = vi.fn();
const request = (id: string, conversationId = '1'): ApprovalRequest => ({
  id,
  source: 'computer',
  conversationId,
  kind: 'write',
  title: `Request ${id}`,
  options: [{ id: 'allow', label: 'Allow', tone: 'primary' }],
  createdAt: Number(id),
});
const publish = (...requests: ApprovalRequest[]) => act(() => setApprovalSourceItems('computer', requests));
const allow = () => fireEvent.click(screen.getByRole('button', { name: 'Allow' }));

beforeEach(() => {
  vi.useFakeTimers();
  registerApprovalDecider('computer', decide.mockReset());
  pageStore.set(viewingChatIdAtom, '1');
  publish();
  render(
    <div>
      <ApprovalPrompt conversationId="1" />
      <textarea />
    </div>,
  );
});
afterEach(() => void vi.useRealTimers());

test('the oldest request of the conversation is shown first, with the number of waiting ones', () => {
  publish(request('3'), request('2'), request('1', 'another'));
  expect(screen.getByRole('group', { name: 'Request 2' }).textContent).toContain('1/2');
  publish(request('3'));
  expect(screen.getByRole('group', { name: 'Request 3' }).textContent).not.toContain('1/');
});

test('a request takes the focus from the question field, but not to a button, so that typing decides nothing', () => {
  screen.getByRole('textbox').focus();
  publish(request('1'));
  expect(document.activeElement?.contains(screen.getByRole('group'))).toBe(true);
  expect(document.activeElement?.tagName).toBe('DIV');
});

test('a click right after a request appears is ignored, and each request is decided only once', () => {
  publish(request('11'));
  allow();
  expect(decide).not.toHaveBeenCalled();
  vi.advanceTimersByTime(500);
  allow();
  allow();
  expect(decide.mock.calls).toEqual([['11', 'allow']]);
});

test('a decision that could not be passed on can be made again', async () => {
  decide.mockRejectedValueOnce(new Error('gone'));
  publish(request('12'));
  vi.advanceTimersByTime(500);
  allow();
  await act(() => vi.advanceTimersByTimeAsync(0));
  allow();
  expect(decide).toHaveBeenCalledTimes(2);
});
