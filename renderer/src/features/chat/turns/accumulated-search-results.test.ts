import { expect, test } from 'vitest';
import type { Citation, Message } from '#shared/service-api/conversations.ts';
import { createAccumulation, latestCitations } from './accumulated-search-results.ts';
import type { MessagePair } from './message-pairs.ts';

const cite = (ref_id: string, quote = 'x') => ({ ref_id, highlight_quotes: [quote] }) as unknown as Citation;
const pair = (...search_results: Citation[]): MessagePair => ({
  userMessage: { content: 'q' },
  aiMessage: { role: 'assistant', content: 'a', search_results } as Message,
});
const unanswered: MessagePair = { userMessage: { content: 'q' }, aiMessage: null };

test('an answer gets all citations up to its turn, and unchanged turns keep the same arrays', () => {
  const accumulate = createAccumulation();
  const [first, second, third] = [pair(cite('1'), cite('2')), unanswered, pair(cite('3'))];
  const before = accumulate([first, second]);
  const lists = accumulate([first, second, third]);
  expect(lists.map((list) => list?.length)).toEqual([2, undefined, 3]);
  expect(lists[0]).toBe(before[0]);

  const later = accumulate([first, second, third, pair()]);
  expect([later[0], later[2], later[3]].every((list, i) => list === lists[i === 0 ? 0 : 2])).toBe(true);
  expect(latestCitations(accumulate([first, second]))).toBe(later[0]);
});

test('a changed citation creates new arrays from its turn on', () => {
  const accumulate = createAccumulation();
  const before = accumulate([pair(cite('1')), pair(cite('2'))]);
  const lists = accumulate([pair(cite('1', 'y')), pair(cite('2'))]);
  expect(lists[0]?.[0]?.highlight_quotes).toEqual(['y']);
  expect(lists[1]).not.toBe(before[1]);
});
