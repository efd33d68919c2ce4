import { toast } from 'sonner';
import { beforeEach, expect, test, vi } from 'vitest';
import { panelMapAtom } from '#renderer/features/panels/panels.ts';
import { queryClient } from '#renderer/shared/account/query-client.tsx';
import { buildSettings } from '#renderer/shared/config/build-settings.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import type { Message } from '#shared/service-api/conversations.ts';
import type { Task, TaskStatus } from '#shared/service-api/runs.ts';
import { openArtifact } from '../artifacts/artifact-panels.ts';
import { knownMessages, setKnownMessages } from '../conversations/conversation-api.ts';
import { clearActivity, conversationActivityAtom } from '../run/conversation-activity.ts';
import { chatCancelToastId, conversationTasksAtom, recordTask } from '../run/conversation-tasks.ts';
import { watchTask } from './watch-task.ts';

const question: Message = { role: 'user', content: 'q' };
const answer: Message = { role: 'assistant', content: 'A' };
const task: Task = { task_id: 't', status: 'running', kind: 'chat', canvas_id: null, completed_at: null };
const id = chatCancelToastId('1');

/** The running task that the service reports. */
let active: Task | null;
let status: TaskStatus;
const onTaskCompleted = vi.fn(async () => {});

beforeEach(() => {
  active = task;
  status = 'completed';
  onTaskCompleted.mockClear();
  buildSettings.apiBaseUrl = 'https://service.test';
  vi.stubGlobal('fetch', async (url: string) => {
    if (url.endsWith('/active-task')) return Response.json({ task: active });
    if (url.endsWith('/tasks/t')) return Response.json({ ...task, status });
    return Response.json({ id: 1, title: '', messages: [question, answer] });
  });
  for (const kind of ['success', 'error', 'dismiss'] as const) vi.spyOn(toast, kind).mockReturnValue('');
  queryClient.clear();
  setKnownMessages('1', [question]);
  recordTask('1');
  clearActivity('1');
});

async function untilOver(): Promise<void> {
  const stop = watchTask('1', [{ onTaskCompleted }]);
  await expect.poll(() => knownMessages('1')).toHaveLength(2);
  await expect.poll(() => pageStore.get(conversationTasksAtom).size).toBe(0);
  stop();
}

test.each<[TaskStatus, number]>([
  ['completed', 1],
  ['awaiting_user', 0],
  ['failed', 0],
])('a task that did not stream to this page ends as %s, and its answer is loaded', async (end, calls) => {
  status = end;
  await untilOver();
  expect(onTaskCompleted).toHaveBeenCalledTimes(calls);
  expect(pageStore.get(conversationActivityAtom).size).toBe(calls);
  for (const notice of [toast.success, toast.error, toast.dismiss]) expect(notice).not.toHaveBeenCalled();
});

test('an open file changes to the version that such an answer has created', async () => {
  const file = {
    root_artifact_id: 4,
    filename: 'a.csv',
    kind: 'csv',
    size_bytes: 1,
    download_url: '/a',
  } as const;
  openArtifact({ ...file, artifact_id: 4, version_number: 1 }, '1');
  answer.artifacts = [{ ...file, artifact_id: 5, version_number: 2 }];
  await untilOver();
  const shown = () => pageStore.get(panelMapAtom).get('artifact:4');
  await expect.poll(shown).toMatchObject({ artifactId: '5', versionNumber: 2 });
  delete answer.artifacts;
});

test('a conversation that another window has just begun is followed once its question has arrived', async () => {
  setKnownMessages('1', []);
  active = null;
  const answerLater = fetch;
  let messages: Message[] = [];
  vi.stubGlobal('fetch', async (url: string) => {
    if (url.endsWith('/conversations/1')) return Response.json({ id: 1, title: '', messages });
    const response = await answerLater(url);
    // The window that asks sends the question after this one has looked for it.
    if (url.endsWith('/active-task') && !active) [active, messages] = [task, [question]];
    if (url.endsWith('/tasks/t')) messages = [question, answer];
    return response;
  });
  await untilOver();
  expect(onTaskCompleted).toHaveBeenCalledOnce();
});

test('a known task is followed to its end, even if the service no longer lists it as active', async () => {
  recordTask('1', { taskId: 't', status: 'running', kind: 'chat' });
  active = null;
  const answer = fetch;
  vi.stubGlobal('fetch', async (url: string) => {
    if (url.endsWith('/tasks/t')) await new Promise((resolve) => setTimeout(resolve, 50));
    return answer(url);
  });
  await untilOver();
  expect(onTaskCompleted).toHaveBeenCalledOnce();
});

test('a task that the service no longer knows counts as ended', async () => {
  recordTask('1', { taskId: 'forgotten', status: 'running', kind: 'chat' });
  active = null;
  const answer = fetch;
  vi.stubGlobal('fetch', async (url: string) =>
    url.endsWith('/forgotten') ? Response.json({}, { status: 404 }) : answer(url),
  );
  await untilOver();
});

test('the answer is loaded if its task had already ended', async () => {
  active = { ...task, status: 'failed' };
  await untilOver();
});

test.each<[TaskStatus, 'success' | 'error' | 'dismiss']>([
  ['canceled', 'success'],
  ['failed', 'error'],
  ['completed', 'dismiss'],
])('the toast for stopping an answer shows the result: %s', async (end, kind) => {
  active = { ...task, status: 'canceling' };
  status = end;
  await untilOver();
  const [call] = vi.mocked(toast[kind]).mock.calls;
  expect(kind === 'dismiss' ? call?.[0] : call?.[1]).toEqual(kind === 'dismiss' ? id : { id });
});
