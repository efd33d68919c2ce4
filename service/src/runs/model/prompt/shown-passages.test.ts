import { expect, test } from 'vitest';
import type { Citation } from '#shared/service-api/conversations.ts';
import { ShownPassages } from './shown-passages.ts';

const citation = (chunk_id: string, ...highlight_quotes: string[]): Citation => ({
  ref_id: crypto.randomUUID(),
  chunk_id,
  document_id: 1,
  page_number: 1,
  highlight_strategy: 'text_range',
  highlight_quotes,
  highlight_regions: [],
});

test('a passage keeps its id however often it is shown, and is cited by whatever was read of it', () => {
  const passages = new ShownPassages();
  const ids = [
    passages.add(citation('7-0', 'It ends in May.')),
    passages.add(citation('7-1', 'Soup')),
    passages.add(citation('7-0', 'It ends in May.'), 'It ends in May. The sum is 12.'),
  ];
  expect(ids).toEqual(['p1', 'p2', 'p1']);
  const events = [...passages.write('In May [p1 "in May"], 12 [p2 "sum is 12"].', true)];
  expect(events).toMatchObject([
    { type: 'citations', search_results: [{ chunk_id: '7-0' }] },
    { content: expect.stringMatching(/^In May \[1\]\(cite:(.*)\), 12 \[1\]\(cite:\1\)\.$/) },
  ]);
});
