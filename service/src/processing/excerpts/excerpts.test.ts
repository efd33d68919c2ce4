import { expect, test } from 'vitest';
import { excerptPage, excerptText } from './excerpts.ts';

const lines = (count: number) => Array.from({ length: count }, (_, i) => `줄 ${i + 1}`);

function excerptAround(source: string, words: string, reach: number, format: 'markdown' | 'plain' = 'plain') {
  const start_byte = Buffer.byteLength(source.slice(0, source.indexOf(words)));
  const range = { start_byte, end_byte: start_byte + Buffer.byteLength(words) };
  const excerpt = excerptText(source, [range], format, reach);
  const marked = excerpt?.text_ranges.map((each) =>
    Buffer.from(excerpt.text).toString('utf8', each.start_byte, each.end_byte),
  );
  return { ...excerpt, marked };
}

test('a text is shown around the cited lines', () => {
  expect(excerptAround(`${lines(9).join('\r\n')}\r\n`, '줄 5\r\n줄 6', 2)).toMatchObject({
    text: `${lines(8).slice(2).join('\r\n')}\r\n`,
    marked: ['줄 5\r\n줄 6'],
    first: 3,
    total: 9,
    cited: { first: 5, last: 6 },
  });
});

test.each([
  ['a paragraph', 'a\n\nb\nc\nd\ne\n\nf', 'f', 'b\nc\nd\ne\n\nf'],
  ['code', 'a\n\n```\nb\n\nc\n\nd\n```\ne', 'e', '```\nb\n\nc\n\nd\n```\ne'],
])('markdown never begins within %s', (_what, source, words, text) => {
  expect(excerptAround(source, words, 3, 'markdown').text).toBe(text);
});

test('of an endless line what stands near is shown, in whole characters', () => {
  const { text = '', marked } = excerptAround(
    `${'가'.repeat(500_000)}here${'나'.repeat(500_000)}`,
    'here',
    0,
  );
  expect(marked).toEqual(['here']);
  expect(text).toMatch(/^가+here나+$/);
  expect(text.length).toBeLessThan(200_000);
});

test('what is not on the page any more has no excerpt', () => {
  const passage = { text: 'a', pageNumber: 1, place: { kind: 'page_text' } } as const;
  expect(excerptPage([passage], ['b'], 1)).toBeNull();
  expect(excerptPage([passage, { ...passage, text: 'b' }], ['b'], 0)).toMatchObject({
    statements: [{ text: 'b' }],
    cited: { first: 2, last: 2 },
  });
});
