// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import { projectIdAtom } from '#renderer/features/project/project.ts';
import { buildSettings } from '#renderer/shared/config/build-settings.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { openTestPage } from '#renderer/shared/testing/open-test-page.ts';
import type { Artifact } from '#shared/service-api/artifacts.ts';
import type { Message } from '#shared/service-api/conversations.ts';
import type { AnswerError } from '../run/answer.ts';
import { requestRun, setRun, settleRun } from '../run/chat-runs.ts';
import { startPlugins } from '../run/stream-plugins.ts';
import { announceAnswers } from './announce-answers.ts';

const file = (filename: string) => ({ filename }) as Artifact;
const question = { content: 'q', files: [], images: [], language: 'en' as const };

beforeEach(async () => {
  await openTestPage('en');
  buildSettings.apiBaseUrl = 'https://service.test';
  vi.spyOn(document, 'hasFocus').mockReturnValue(false);
  pageStore.set(projectIdAtom, 5);
  return announceAnswers();
});

/** Answers a question in a conversation whose title is "Rent". */
function answer(message: Partial<Message>, error?: AnswerError): void {
  const messages = [
    { role: 'user', content: 'q' },
    { role: 'assistant', content: 'secret', ...message },
  ];
  vi.stubGlobal('fetch', async () => Response.json({ id: 1, title: 'Rent', messages }));
  const plugins = startPlugins({ conversationId: '1' });
  setRun('1', { ...requestRun(question, 0), taskId: 't' });
  settleRun('1', 'idle', error);
  plugins.finish();
}

const announced = () =>
  vi.waitFor(() => {
    const { calls } = vi.mocked(window.torvan.app.showConversationNotification).mock;
    expect(calls).not.toEqual([]);
    return calls.map(([notification]) => notification);
  });

test.each<[Partial<Message>, AnswerError | undefined, string, string]>([
  [{ duration_ms: 400 }, undefined, 'Your response is ready', 'Rent · 1s'],
  [{ duration_ms: 61_000 }, undefined, 'Your response is ready', 'Rent · 1m 1s'],
  [{ duration_ms: 7_320_000 }, undefined, 'Your response is ready', 'Rent · 2h 2m'],
  [{}, undefined, 'Your response is ready', 'Rent'],
  [{ artifacts: [file('a.pdf')] }, undefined, 'Your files are ready', 'Rent · a.pdf'],
  [{ artifacts: ['a', 'b', 'c'].map(file) }, undefined, 'Your files are ready', 'Rent · a and 2 more'],
  [{ interrupted: true }, undefined, "Couldn't finish the response", 'Rent · Please try again'],
  [{}, 'failed', "Couldn't finish the response", 'Rent · Please try again'],
])('an answer with %o and the error %s is announced as “%s”', async (message, error, title, body) => {
  answer(message, error);
  const target = { conversationId: '1', projectId: 5 };
  expect(await announced()).toEqual([{ title, body, target, key: 'answer:t' }]);
});

test('nobody is told of what they know or see', async () => {
  for (const error of ['canceled', 'aborted', 'lost'] as const) answer({}, error);
  vi.mocked(document.hasFocus).mockReturnValueOnce(true);
  answer({});
  answer({ artifacts: [file('last.pdf')] });
  expect(await announced()).toMatchObject([{ body: 'Rent · last.pdf' }]);
});

test('who does not want to hear of answers is not told', async () => {
  vi.mocked(window.torvan.config.get).mockResolvedValueOnce({ ok: true, data: false });
  answer({});
  answer({ artifacts: [file('last.pdf')] });
  expect(await announced()).toHaveLength(1);
});
