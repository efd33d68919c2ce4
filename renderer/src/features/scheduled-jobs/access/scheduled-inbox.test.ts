// @vitest-environment jsdom
import i18next from 'i18next';
import { beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { isSettingsOpenAtom, openSettings } from '#renderer/features/layout/is-settings-open.ts';
import { viewingChatIdAtom } from '#renderer/features/layout/viewing-chat.ts';
import { workspaceModeAtom } from '#renderer/features/layout/workspace-mode.ts';
import { projectIdAtom } from '#renderer/features/project/project.ts';
import { queryClient } from '#renderer/shared/account/query-client.tsx';
import { pageStore } from '#renderer/shared/page-store.ts';
import { publishTestBridge, type TestBridge } from '#renderer/shared/testing/test-bridge.ts';
import { i18nOptions } from '#shared/i18n/options.ts';
import type { ScheduledRun } from '#shared/service-api/scheduled-jobs.ts';
import { ScheduledInboxPoller, scheduledJobsUnseenCountAtom } from './scheduled-inbox.ts';

const MINUTE = 60_000;

/** What the service holds; the inbox goes by when a run has ended. */
let runs: ScheduledRun[];
let now: number;
let poller: ScheduledInboxPoller;
let bridge: TestBridge;
const calls: string[] = [];

function run(id: number, changes: Partial<ScheduledRun> = {}): ScheduledRun {
  return {
    id,
    job_id: 7,
    job_title: `Job ${id}`,
    status: 'completed',
    trigger: 'schedule',
    conversation_id: 70 + id,
    scheduled_for: new Date(now).toISOString(),
    started_at: null,
    finished_at: new Date(now).toISOString(),
    seen_at: null,
    attempt: 1,
    error: null,
    ...changes,
  };
}

async function answer(url: string): Promise<Response> {
  const { pathname, searchParams } = new URL(url);
  calls.push(pathname);
  const hasEnded = (each: ScheduledRun) => each.finished_at !== null;
  if (pathname.endsWith('/inbox')) {
    const since = searchParams.get('since') ?? '';
    return Response.json({
      runs: runs.filter((each) => hasEnded(each) && String(each.finished_at) >= since),
      unseen_count: runs.filter((each) => hasEnded(each) && each.seen_at === null).length,
      now: new Date(now).toISOString(),
    });
  }
  if (pathname.endsWith('/runs')) return Response.json({ runs });
  if (pathname.endsWith('/scheduled-jobs')) return Response.json({ jobs: [{ id: 7, project_id: 5 }] });
  return Response.json({ id: 71, title: '', messages: [{ role: 'assistant', content: 'news' }] });
}

const announced = () => {
  const { showNotification, showConversationNotification } = window.torvan.app;
  return [
    ...vi.mocked(showConversationNotification).mock.calls.map(([{ title }]) => title),
    ...vi.mocked(showNotification).mock.calls.map(([title]) => title),
  ];
};

beforeAll(() => void i18next.init({ ...i18nOptions, lng: 'en', initAsync: false }));

beforeEach(() => {
  runs = [];
  now = Date.parse('2025-06-10T09:00:00Z');
  calls.length = 0;
  poller = new ScheduledInboxPoller();
  bridge = publishTestBridge();
  queryClient.clear();
  pageStore.set(viewingChatIdAtom, null);
  vi.stubGlobal('fetch', answer);
});

test('what ended before the page was there is no news, what goes on then is', async () => {
  runs = [run(1), run(2, { status: 'running', finished_at: null })];
  await poller.poll();
  expect(announced()).toEqual([]);
  expect(pageStore.get(scheduledJobsUnseenCountAtom)).toBe(1);
  now += MINUTE;
  runs = [run(2), run(1)];
  await poller.poll();
  expect(announced()).toEqual(["'Job 2' finished"]);
});

test('each run is announced once, the oldest first', async () => {
  await poller.poll();
  now += MINUTE;
  runs = [run(2, { status: 'failed' }), run(1)];
  await poller.poll();
  now += MINUTE;
  await poller.poll();
  expect(announced()).toEqual(["'Job 1' finished", "'Job 2' failed"]);
});

test('a run that the inbox leaves out is found by the count', async () => {
  await poller.poll();
  runs = [run(1, { finished_at: new Date(now - 60 * MINUTE).toISOString() })];
  await poller.poll();
  expect(announced()).toEqual(["'Job 1' finished"]);
  expect(calls.filter((path) => path.endsWith('/runs'))).toHaveLength(2);
  await poller.poll();
  expect(calls.filter((path) => path.endsWith('/runs'))).toHaveLength(2);
});

test('a notification leads to the conversation, but not out of its project', async () => {
  onTestFinished(poller.start());
  await poller.poll();
  runs = [run(1), run(2, { conversation_id: null, status: 'missed', job_title: ' ' })];
  await poller.poll();
  expect(window.torvan.app.showNotification).toHaveBeenCalledWith(
    "'Scheduled task' was missed",
    "Found after its time had passed, so it didn't run",
    'scheduled-run:2',
  );
  const [[notification] = []] = vi.mocked(window.torvan.app.showConversationNotification).mock.calls;
  // The page had not read the list of jobs before.
  expect(notification?.target).toEqual({ conversationId: '71', projectId: 5 });
  const click = () =>
    bridge.emit('app', 'conversationNotificationClick', { conversationId: '71', projectId: 5 });
  const onView = () => [
    pageStore.get(viewingChatIdAtom),
    pageStore.get(isSettingsOpenAtom),
    pageStore.get(workspaceModeAtom),
  ];
  openSettings();
  pageStore.set(workspaceModeAtom, 'code');
  pageStore.set(projectIdAtom, 6);
  click();
  expect(onView()).toEqual([null, true, 'code']);
  pageStore.set(projectIdAtom, 5);
  click();
  expect(onView()).toEqual(['71', false, 'chat']);
});

test('what a run has changed is read again', async () => {
  await poller.poll();
  const changed = [['scheduled-jobs'], ['scheduled-jobs', 'runs', 7], ['conversations', 5]];
  const keys = [...changed, ['scheduled-jobs', 'runs', 8]];
  for (const key of keys) queryClient.setQueryData(key, { jobs: [{ id: 7, project_id: 5 }] });
  runs = [run(1)];
  await poller.poll();
  expect(keys.filter((key) => queryClient.getQueryState(key)?.isInvalidated)).toEqual(changed);
});

test('the conversation on view shows the new answer at once', async () => {
  await poller.poll();
  pageStore.set(viewingChatIdAtom, '71');
  runs = [run(1)];
  await poller.poll();
  await vi.waitFor(() =>
    expect(queryClient.getQueryData(['conversation', '71'])).toMatchObject({
      messages: [{ content: 'news' }],
    }),
  );
});

test('a failed look at the inbox is made up for by the next', async () => {
  await poller.poll();
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('offline')));
  runs = [run(1)];
  await poller.poll();
  vi.stubGlobal('fetch', answer);
  await poller.poll();
  expect(announced()).toEqual(["'Job 1' finished"]);
});

test('an answer that never comes does not keep the next look waiting', async () => {
  const limit = new AbortController();
  vi.spyOn(AbortSignal, 'timeout').mockReturnValueOnce(limit.signal);
  const hang = (_url: string, { signal }: RequestInit) =>
    new Promise((_answer, refuse) => signal?.addEventListener('abort', refuse));
  vi.stubGlobal('fetch', hang);
  const hanging = poller.poll();
  limit.abort();
  await hanging;
  vi.stubGlobal('fetch', answer);
  await poller.poll();
  expect(pageStore.get(scheduledJobsUnseenCountAtom)).toBe(0);
});

test('what was looked at meanwhile is counted once more', async () => {
  runs = [run(1)];
  await poller.poll();
  const poll = poller.poll();
  // The service has answered that look already.
  runs = [run(1, { seen_at: new Date(now).toISOString() })];
  await Promise.all([poll, poller.pollAgain()]);
  expect(pageStore.get(scheduledJobsUnseenCountAtom)).toBe(0);
});

test('it looks each minute, and when its user comes back after a while', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const looks = () => calls.filter((path) => path.endsWith('/inbox')).length;
  const stop = poller.start();
  expect(poller.start()).toBe(stop);
  await vi.advanceTimersByTimeAsync(9000);
  window.dispatchEvent(new Event('focus'));
  await vi.advanceTimersByTimeAsync(1000);
  expect(looks()).toBe(1);
  window.dispatchEvent(new Event('focus'));
  await vi.advanceTimersByTimeAsync(0);
  expect(looks()).toBe(2);
  await vi.advanceTimersByTimeAsync(MINUTE);
  expect(looks()).toBe(3);
  stop();
  window.dispatchEvent(new Event('focus'));
  await vi.advanceTimersByTimeAsync(2 * MINUTE);
  expect(looks()).toBe(3);
});
