import { expect, test } from 'vitest';
import { parseBeginning } from './parse-beginning.ts';

const value = {
  'a "key"': ['x, y', '[half}', 'é\\"\u2028'],
  numbers: [12, -3.5, true, null, { deep: [[]] }],
  text: 'to the\nend',
};

test('a response that is cut off at any position can be parsed up to there', () => {
  const text = JSON.stringify(value).replace('é', '\\u00e9');
  expect(parseBeginning(text)).toEqual(value);
  for (let length = 1; length < text.length; length++) {
    const beginning = parseBeginning(text.slice(0, length)) as Partial<typeof value>;
    expect(beginning, text.slice(0, length)).toBeInstanceOf(Object);
    for (const number of beginning.numbers?.slice(0, 2) ?? []) expect(value.numbers).toContain(number);
    expect(value.text.startsWith(beginning.text ?? '')).toBe(true);
  }
});

test.each([
  ['{"text":"half a wo', { text: 'half a wo' }],
  ['{"text":"half an \\u00e', { text: 'half an ' }],
  ['{"a":1,"b', { a: 1 }],
  ['{"a":1,"b":', { a: 1 }],
  ['[1,2', [1]],
  ['plain words', undefined],
  [`["${'x'.repeat(2_000_000)}`, ['x'.repeat(2_000_000)]],
])('%.30s', (text, expected) => {
  expect(parseBeginning(text)).toEqual(expected);
});
