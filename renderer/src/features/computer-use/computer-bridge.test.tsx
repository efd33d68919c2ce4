// @vitest-environment jsdom
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import {
  type ApprovalRequest,
  viewedApprovalsAtom,
} from '#renderer/features/chat/approvals/approval-registry.ts';
import { ChatComposerSection } from '#renderer/features/chat/panel/chat-composer-section.tsx';
import { viewedAwaitingAtom } from '#renderer/features/chat/run/awaiting-calls.ts';
import { clientTools, releaseTools, runTool } from '#renderer/features/chat/run/tool-executors.ts';
import { viewingChatIdAtom } from '#renderer/features/layout/viewing-chat.ts';
import { rendererApiClient } from '#renderer/shared/account/api-client.ts';
import { QueryProvider } from '#renderer/shared/account/query-client.tsx';
import { pageStore } from '#renderer/shared/page-store.ts';
import { openTestPage } from '#renderer/shared/testing/open-test-page.ts';
import type { TestBridge } from '#renderer/shared/testing/test-bridge.ts';
import type { ComputerApprovalCard } from '#shared/computer-use/approval-cards.ts';
import type { PublishedRunState } from '#shared/computer-use/run-state.ts';
import type { ComputerToolResult } from '#shared/computer-use/tool-calls.ts';
import { toApprovalCard } from './approval-card.tsx';
import { ComputerBridge } from './computer-bridge.ts';

let bridge: TestBridge;
let stop = () => {};
beforeEach(async () => {
  bridge = await openTestPage('en');
  pageStore.set(viewingChatIdAtom, '42');
  stop = ComputerBridge();
});
afterEach(() => stop());

const card = (changes: Partial<ComputerApprovalCard>): ComputerApprovalCard => ({
  id: 'start-1',
  turnId: 'task',
  conversationId: '42',
  kind: 'start',
  apps: ['Warehouse Stock', 'Mail'],
  reason: '',
  inAllowList: false,
  createdAt: 1,
  ...changes,
});
const ask = (...cards: ComputerApprovalCard[]) =>
  act(() => bridge.emit('computerUse', 'approvalsChanged', cards));
const publish = (state: PublishedRunState) => act(() => bridge.emit('computerUse', 'stateChanged', state));
const call = {
  task_id: 'task',
  conversation_id: 42,
  call_id: 'call',
  tool_name: 'computer_click',
  input: { x: 1 },
};

test('the service is told in the right order what a running tool waits for', async () => {
  const { promise, resolve } = Promise.withResolvers<{ ok: true; data: ComputerToolResult }>();
  vi.mocked(window.torvan.computerUse.runTool).mockReturnValue(promise);
  const firstReport = Promise.withResolvers();
  const post = vi.spyOn(rendererApiClient, 'post').mockResolvedValue(null);
  post.mockReturnValueOnce(firstReport.promise);
  const running = runTool(call);
  expect(window.torvan.computerUse.runTool).toHaveBeenCalledWith({
    turnId: 'task',
    conversationId: '42',
    callId: 'call',
    toolName: 'computer_click',
    input: { x: 1 },
  });

  const paused = { status: 'paused', turnId: 'task' } as const;
  ask(card({ kind: 'pc' }), card({ kind: 'permission' }), card({ kind: 'enable' }));
  ask(card({ kind: 'pc' }), card({ kind: 'permission' }));
  ask(card({ kind: 'pc' }));
  ask(card({ kind: 'confirm' }), card({ turnId: 'another' }));
  publish({ ...paused, reason: 'confirm' });
  publish({ ...paused, reason: 'approval' });
  expect(pageStore.get(viewedAwaitingAtom)).toMatchObject({ callId: 'call' });
  publish({ ...paused, reason: 'hold' });
  // Nobody has to decide anything: the user has taken over.
  expect(pageStore.get(viewedAwaitingAtom)).toBeUndefined();
  publish({ ...paused, reason: 'login' });
  publish({ ...paused, turnId: 'another', reason: 'login' });
  await vi.waitFor(() => expect(post).toHaveBeenCalledOnce());
  firstReport.resolve(null);
  await vi.waitFor(() => expect(post).toHaveBeenCalledTimes(10));
  expect(
    post.mock.calls.map(([, body]) =>
      Object.values(body as object)
        .filter(Boolean)
        .join(' '),
    ),
  ).toEqual([
    'running',
    'awaiting_user apps_approval',
    'awaiting_user os_permission',
    'awaiting_user write_approval',
    'running',
    'awaiting_user write_approval',
    'awaiting_user apps_approval',
    'awaiting_user user_paused',
    'awaiting_user login',
    'running',
  ]);

  const data = { ok: false, error: { code: 'blocked', message: 'No' } } as const;
  resolve({ ok: true, data });
  await running;
  publish({ status: 'idle' });
  expect(post).toHaveBeenCalledTimes(11);
  expect(post).toHaveBeenLastCalledWith('/core/tasks/task/tool-calls/call', { result: data });
});

test('a request for many applications lists all of them', () => {
  const [apps] =
    toApprovalCard(card({ apps: Array.from({ length: 30 }, (_, index) => `App ${index}`) })).details ?? [];
  expect(apps).toMatchObject({ value: expect.stringContaining('App 29'), wrap: true });
});

test('a tool is not called if its file arrives after the run has ended', async () => {
  const file = Promise.withResolvers<Response>();
  vi.spyOn(globalThis, 'fetch').mockReturnValue(file.promise);
  vi.spyOn(rendererApiClient, 'post').mockResolvedValue(null);
  const saving = runTool({ ...call, tool_name: 'computer_save_file', download: '/files/a' });
  releaseTools('42', false);
  file.resolve(new Response('a'));
  await saving;
  expect(window.torvan.computerUse.runTool).not.toHaveBeenCalled();
  // The next run of the conversation can use tools again.
  vi.mocked(fetch).mockResolvedValue(new Response('b'));
  await runTool({ ...call, tool_name: 'computer_save_file', download: '/files/b' });
  const download = new Uint8Array(['b'.charCodeAt(0)]);
  expect(window.torvan.computerUse.runTool).toHaveBeenCalledWith(expect.objectContaining({ download }));
});

test('a call fails if the main process can’t be reached', async () => {
  vi.mocked(window.torvan.computerUse.runTool).mockResolvedValue({ ok: false, error: 'gone' });
  const post = vi.spyOn(rendererApiClient, 'post').mockResolvedValue(null);
  await runTool({ ...call, task_id: '' });
  expect(window.torvan.computerUse.runTool).toHaveBeenCalledWith(
    expect.objectContaining({ turnId: 'conversation-42' }),
  );
  const result = {
    ok: false,
    error: { code: 'failed', message: '앱의 컴퓨터 조작 실행기를 부르지 못했다.' },
  };
  expect(post).toHaveBeenLastCalledWith(expect.any(String), { result });
});

test('the service is told whether this computer can be controlled', async () => {
  expect(await clientTools()).toEqual({});
  const data = { mode: 'ask', platform: 'mac' } as const;
  vi.mocked(window.torvan.computerUse.capability).mockResolvedValue({ ok: true, data });
  expect(await clientTools()).toEqual({ computer: data });
  releaseTools('42', true);
  expect(window.torvan.computerUse.releaseConversation).toHaveBeenCalledWith('42', true);
});

const optionIds = ({ options }: ApprovalRequest) => options.map(({ id }) => id).join(' ');
const detailTexts = ({ details = [] }: ApprovalRequest) =>
  details.map(({ label, value }) => `${label}: ${value}`);

test.each<[Partial<ComputerApprovalCard>, title: string, details: string[], options: string]>([
  [{}, 'Torvan wants to use these apps', ['Apps: Warehouse Stock, Mail'], 'once always deny'],
  [
    { inAllowList: true, reason: 'Orders' },
    'Torvan wants to use these apps',
    ['Apps: Warehouse Stock, Mail', 'Reason: Orders'],
    'once deny',
  ],
  [{ kind: 'enable', reason: 'Orders' }, 'Turn on computer use?', ['Reason: Orders'], 'allow deny'],
  [{ kind: 'permission' }, 'Computer use needs macOS permissions', [], 'later done'],
  [
    { kind: 'confirm', inAllowList: true, confirm: { what: 'app', label: 'Mail' }, reason: 'Orders' },
    'Also use “Mail”?',
    ['Reason: Orders'],
    'once always deny',
  ],
  [
    { kind: 'confirm', confirm: { what: 'edit', label: 'a.xlsx' } },
    'Editing the original “a.xlsx” directly',
    [],
    'allow deny',
  ],
  [{ kind: 'confirm', confirm: { what: 'key', label: '⌘ S' } }, 'Allow pressing ⌘ S?', [], 'allow deny'],
  [{ kind: 'confirm', confirm: { what: 'action', label: 'Send' } }, 'Allow “Send”?', [], 'allow deny'],
  [
    { kind: 'pc', pc: { tool: 'shell', command: 'ls', notes: ['a', 'b'], conversationAllow: true } },
    'Run this command on your PC?',
    ['Command: ls', 'Note: a\nb'],
    'once always deny',
  ],
  [
    { kind: 'pc', pc: { tool: 'shell', command: `ls\u202E${'\n'.repeat(50)}mv a b` } },
    'Run this command on your PC?',
    ['Command: ls\\u{202e}\nmv a b'],
    'once deny',
  ],
  [
    { kind: 'pc', pc: { tool: 'upload', paths: ['/a/\u202Efdp.exe', '/a\n/b'] } },
    'Send files from this PC?',
    ['Files: /a/\\u{202e}fdp.exe\n/a\\u{a}/b'],
    'once deny',
  ],
  [
    { kind: 'pc', pc: { tool: 'trash', paths: ['C:\\a\\b\\', 'C:\\c'], conversationAllow: true } },
    'Move to the Trash?',
    ['Items: C:\\a\\b\\\nC:\\c'],
    'once deny',
  ],
  [
    { kind: 'pc', pc: { tool: 'office', target: 'a.docx', office: { kind: 'save', summary: 'Saves' } } },
    'Save the open document?',
    ['Document: a.docx', 'Action: Saves'],
    'once deny',
  ],
  [
    {
      kind: 'pc',
      pc: { tool: 'office', target: 'a', command: 'b\nc', office: { kind: 'edit', summary: 'Runs b' } },
    },
    'Edit the open document?',
    ['Document: a', 'Action: Runs b', 'Command: b\nc'],
    'once deny',
  ],
])('the chat shows a card for %o', (changes, title, details, options) => {
  ask(card(changes));
  const [request] = pageStore.get(viewedApprovalsAtom);
  if (!request) throw new Error('Nothing is asked');
  expect([request.title, detailTexts(request), optionIds(request)]).toEqual([title, details, options]);
});

test('questions from before the page was opened are shown, unless newer ones have arrived', async () => {
  const approvals = vi.mocked(window.torvan.computerUse.approvals);
  const titles = () => pageStore.get(viewedApprovalsAtom).map(({ id }) => id);
  stop();
  approvals.mockResolvedValue({ ok: true, data: [card({})] });
  stop = ComputerBridge();
  await vi.waitFor(() => expect(titles()).toEqual(['start-1']));
  stop();
  expect(titles()).toEqual([]);
  stop = ComputerBridge();
  ask(card({ id: 'start-2' }));
  await act(async () => {});
  expect(titles()).toEqual(['start-2']);
});

test('the answer to a question reaches the main process', async () => {
  render(
    <QueryProvider>
      <ChatComposerSection />
    </QueryProvider>,
  );
  ask(card({}));
  const button = await screen.findByRole('button', { name: 'Allow once' });
  // Clicks right after the card appears are ignored.
  vi.spyOn(performance, 'now').mockReturnValue(performance.now() + 1000);
  fireEvent.click(button);
  await waitFor(() => expect(window.torvan.computerUse.decide).toHaveBeenCalledWith('start-1', 'once'));
});

test('a request for permissions is answered as soon as both are granted', async () => {
  const status = { platform: 'mac', osSupported: true, accessibility: true, screen: false } as const;
  const { permissionStatus, decide, openPermissionSettings } = window.torvan.computerUse;
  vi.mocked(permissionStatus).mockResolvedValue({ ok: true, data: status });
  render(
    <QueryProvider>
      <ChatComposerSection />
    </QueryProvider>,
  );
  ask(card({ id: 'permission-1', kind: 'permission' }));
  const [, open] = await screen.findAllByRole('button', { name: 'Open System Settings' });
  if (open) fireEvent.click(open);
  expect(openPermissionSettings).toHaveBeenCalledWith('screen');
  expect(decide).not.toHaveBeenCalled();
  vi.mocked(permissionStatus).mockResolvedValue({ ok: true, data: { ...status, screen: true } });
  fireEvent.focus(window);
  await waitFor(() => expect(decide).toHaveBeenCalledWith('permission-1', 'done'));
});

const run = { turnId: 'task', conversationId: '42' };
test.each<[PublishedRunState, string | undefined]>([
  [{ ...run, status: 'running', app: 'Mail', step: 'Type · 120' }, 'Using the computer · Type · 120'],
  [{ ...run, status: 'running', app: null, step: null }, 'Using the computer'],
  [
    { ...run, status: 'running', app: null, step: 'Click', recheck: true },
    'Checking the screen again before continuing',
  ],
  [
    { ...run, status: 'paused', reason: 'login', login: { reason: 'Stock asks', detected: false } },
    'Waiting for you to sign in · Stock asks',
  ],
  [{ ...run, status: 'paused', reason: 'hold' }, 'You\'re in control · Press "Continue" to continue'],
  [{ ...run, status: 'stopped', reason: 'shortcut' }, 'Stopped by you'],
  [{ ...run, status: 'paused', reason: 'confirm' }, undefined],
  [{ ...run, status: 'done', conversationId: '7' }, undefined],
  [{ status: 'idle' }, undefined],
])('the status line above the composer shows %o', (state, text) => {
  render(
    <QueryProvider>
      <ChatComposerSection />
    </QueryProvider>,
  );
  publish(state);
  expect(screen.queryByRole('status')?.title).toBe(text);
});
