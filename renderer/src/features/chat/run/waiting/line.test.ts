import { beforeEach, expect, test } from 'vitest';
import { queryClient } from '#renderer/shared/account/query-client.tsx';
import type { Message } from '#shared/service-api/conversations.ts';
import { setKnownMessages } from '../../conversations/conversation-api.ts';
import { type AnswerError, emptyAnswer } from '../answer.ts';
import { clearRun, requestRun, setRun } from '../chat-runs.ts';
import { isLineHeld } from './line.ts';

const question = { question_id: 'q', content: 'How much?', files: [], images: [], language: 'en' } as const;
const asked: Message = { role: 'user', question_id: 'q', content: 'How much?' };

beforeEach(() => {
  queryClient.clear();
  clearRun('1');
});

test('what waits is not sent as the reply to a question of the agent', () => {
  const ask_user = { options: ['a.pdf', 'b.pdf'], accepts_text: true };
  setKnownMessages('1', [asked, { role: 'assistant', content: 'Which one?', ask_user }]);
  expect(isLineHeld('1')).toBe(true);
  setKnownMessages('1', [asked, { role: 'assistant', content: '5 pounds' }]);
  expect(isLineHeld('1')).toBe(false);
});

test.each<[AnswerError, Message[], boolean]>([
  ['network', [], true],
  ['failed', [], true],
  ['failed', [asked], false],
  ['canceled', [asked], false],
  ['aborted', [], false],
])('a question that ended as "%s" with %j stored holds up the next: %s', (errorType, messages, isHeld) => {
  setKnownMessages('1', messages);
  const run = requestRun({ ...question, files: [], images: [] }, 0);
  setRun('1', { ...run, status: 'idle', aiMessage: { ...emptyAnswer, errorType } });
  expect(isLineHeld('1')).toBe(isHeld);
});
