import { expect, test } from 'vitest';
import { stampNodeIds } from './node-ids.ts';

test.each([
  ['<h1>A</h1><p>B <b>C</b></p>', '<h1 data-nid="1">A</h1><p data-nid="2">B <b>C</b></p>'],
  ['<p data-nid="7">A</p><p>B</p>', '<p data-nid="7">A</p><p data-nid="8">B</p>'],
  ['<p data-nid="7">A</p><p data-nid="7">B</p>', '<p data-nid="7">A</p><p data-nid="8">B</p>'],
  ["<p class='a' data-nid='-1'>A</p>", `<p data-nid="1" class='a'>A</p>`],
  [
    '<ul><li data-type="taskItem">A</li><li>B</li></ul><hr>',
    '<ul><li data-type="taskItem">A</li><li data-nid="1">B</li></ul><hr data-nid="2">',
  ],
  ['<p title="a > b">A &amp; B', '<p data-nid="1" title="a > b">A &amp; B'],
])('%s', (html, expected) => {
  expect(stampNodeIds(html).content).toBe(expected);
  expect(stampNodeIds(expected).content).toBe(expected);
});

test('no block gets the id of a deleted one', () => {
  const { lastId } = stampNodeIds('<p>A</p><p>B</p>');
  expect(stampNodeIds('<p data-nid="1">A</p><p>C</p>', lastId).content).toBe(
    '<p data-nid="1">A</p><p data-nid="3">C</p>',
  );
});
