import { expect, test } from 'vitest';
import type { Citation, Message } from '#shared/service-api/conversations.ts';
import { findListed } from './listed.ts';

const said = (content: string): Message => ({ role: 'user', content });
const cited = (ref_id: string, ...highlight_quotes: string[]) =>
  ({ ref_id, document_id: 7, highlight_quotes }) as unknown as Citation;

const quoted: Message = {
  role: 'assistant',
  content:
    'This is what the documents say:\n\n> Filter: Carbon [1](cite:a)\n\n> Filter: Membrane [2](cite:b)',
  search_results: [cited('a', 'Carbon', '8 months'), cited('b', 'Membrane', '16 months')],
};

test('the second of the rows that documents told is quoted again, with a citation of its own', () => {
  const listed = findListed('And the second of them?', [said('Which filters are there?'), quoted], 'en');
  const [citations, text] = listed?.kind === 'told' ? listed.parts : [];
  const [citation] = citations?.type === 'citations' ? citations.citations : [];
  expect(citation).toMatchObject({ document_id: 7, highlight_quotes: ['Membrane', '16 months'] });
  expect(citation?.ref_id).not.toBe('b');
  expect(text).toEqual({ type: 'text', text: `> Filter: Membrane [1](cite:${citation?.ref_id})` });
});

test('behind the highest stands the second highest', () => {
  const winner = { ...quoted, search_results: quoted.search_results?.slice(0, 1) };
  const before = [said('Which filter is the most expensive?'), winner];
  const second = { kind: 'ranked', question: 'Which filter is the most expensive?' };
  expect(findListed('그럼 두 번째는?', before, 'ko')).toEqual({ ...second, place: 2 });
  const further = [...before, said('And the second?'), quoted];
  expect(findListed('And the third?', further, 'en')).toEqual({ ...second, place: 3 });
});

test('where nothing was listed, there is no second', () => {
  const before = [said('Who repairs the lift?'), { role: 'assistant', content: 'Nobody knows.' } as const];
  expect(findListed('And the second of them?', before, 'en')).toEqual({
    kind: 'told',
    parts: [{ type: 'text', text: 'The answer before lists nothing.' }],
  });
});

test.each([
  'And the second quarter?',
  '두 번째 차 주차비는?',
  'And the month before last?',
  '마지막 회의는 언제였어?',
  'Who repairs the lift?',
])('%s points at no list', (question) => {
  expect(findListed(question, [said('Which filters are there?'), quoted], 'en')).toBeUndefined();
});
