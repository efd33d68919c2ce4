import { expect, test } from 'vitest';
import type { Message } from '#shared/service-api/conversations.ts';
import { askUserAnswers, dropDuplicateStreamingPair, isOvertaken, pairMessages } from './message-pairs.ts';

const user = (content: string): Message => ({ role: 'user', content });
const answer = (content: string, more: Partial<Message> = {}): Message => ({
  role: 'assistant',
  content,
  ...more,
});
const contentsOf = (messages: Message[]) =>
  pairMessages(messages).map(({ userMessage, aiMessage }) => [userMessage?.content, aiMessage?.content]);

test('answers are paired with their questions, and those without one are shown only if they were scheduled', () => {
  const scheduled = answer('daily', { scheduled_run: true });
  const titled = { ...scheduled, scheduled_job: { title: 'Rent', prompt: 'c' } };
  expect(contentsOf([user('a'), user('b'), answer('B'), answer('stray'), scheduled, titled])).toEqual([
    ['a', undefined],
    ['b', 'B'],
    [undefined, 'daily'],
    ['c', 'daily'],
  ]);
});

const streaming = (content: string, errorType?: 'canceled' | 'failed') => ({
  userMessage: { content: 'q' },
  aiMessage: { content, activities: [], search_results: [], errorType },
});

test.each([
  ['the question alone', [user('q')], streaming('A'), 0],
  ['the same answer', [user('q'), answer('A')], streaming('A'), 0],
  ['what was stopped', [user('q'), answer('A and', { interrupted: true })], streaming('A', 'canceled'), 0],
  ['another answer', [user('q'), answer('B')], streaming('A'), 1],
  ['another question', [user('p'), answer('A')], streaming('A'), 1],
  [
    'the answer of a job that asks the same',
    [answer('A', { scheduled_run: true, scheduled_job: { title: '', prompt: 'q' } })],
    streaming('A'),
    1,
  ],
  ['a question about another passage', [{ ...user('q'), selected_content: 'x' }], streaming('A'), 1],
])('a streamed turn replaces only the same stored turn: %s', (_case, messages, pair, left) => {
  expect(dropDuplicateStreamingPair(pairMessages(messages), pair)).toHaveLength(left);
});

test('a streamed turn is not shown if the stored conversation has later turns', () => {
  const run = { storedBefore: 2, userMessage: { content: 'q' } };
  const messages = [user('q'), answer('A'), user('q'), answer('A')];
  expect(isOvertaken(messages, run)).toBe(false);
  expect(isOvertaken([...messages, answer('daily', { scheduled_run: true })], run)).toBe(true);
});

test('the reply to a question of the agent is the user’s next message', () => {
  const asking = answer('Which?', { ask_user: { options: ['x'], accepts_text: true } });
  const pairs = pairMessages([user('a'), asking, user(' x '), answer('X'), user('b'), asking]);
  expect(askUserAnswers(pairs, undefined)).toEqual(['x', undefined, undefined]);
  expect(askUserAnswers(pairs, ' ')).toEqual(['x', undefined, '']);
});
