import { expect, test } from 'vitest';
import { fromCompactJson, toCompactJson } from './compact-json.ts';

test('texts come back as they were, and a picture that several of them hold is written once', () => {
  const picture = `<img src="data:image/png;base64,${'A'.repeat(10_000)}" alt="a > b">`;
  const textOf = (typed: string) => `<h1>Plan</h1><p data-nid="1">${typed}${picture} 1 2 3</p><p></p>`;
  const record = { draft: textOf('one two'), revision: 7, sent: ['', textOf('one'), textOf('o\n"n'), null] };
  const json = toCompactJson(record);
  expect(fromCompactJson(json)).toEqual(record);
  expect(json.length).toBeLessThan(11_000);
});
