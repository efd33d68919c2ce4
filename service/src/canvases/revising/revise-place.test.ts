import { expect, test } from 'vitest';
import type { CanvasSelectionTarget } from '#shared/service-api/canvases.ts';
import { CanvasDocument } from '../document/canvas-document.ts';
import { findPlace } from '../document/place.ts';
import type { Revision } from './read-revision.ts';
import { revisePlace } from './revise-place.ts';

const heading = '<h2 data-nid="1">Rent &amp; dates</h2>';
const closing = '<p data-nid="99">It&nbsp;stays.</p>';

interface Case {
  html: string;
  /** The selected text as the user sees it. */
  selected: string;
  targets: CanvasSelectionTarget[];
}

function revise(
  { html, selected: selectedContent, targets }: Case,
  revision: Exclude<Revision, { kind: 'add' | 'write' }>,
) {
  const canvas = new CanvasDocument(heading + html + closing);
  const place = findPlace(canvas, { canvas_id: 1, targets, selectedContent });
  if (typeof place === 'string') return place;
  const hindrance = revisePlace(canvas, place, revision);
  // The HTML around the place must stay exactly the same.
  expect([canvas.html.startsWith(heading), canvas.html.endsWith(closing)]).toEqual([true, true]);
  return hindrance ?? canvas.html.slice(heading.length, -closing.length);
}

const whole = (nid: number): CanvasSelectionTarget => ({ kind: 'block', nid });

const sentence: Case = {
  html: '<p data-nid="5">The <b>rent</b> is due on Friday. Pay in cash. Late rent costs 5%.</p>',
  selected: 'The rent is due on Friday. Pay in cash. Late rent costs 5%.',
  targets: [whole(5)],
};
const part: Case = {
  ...sentence,
  selected: 'Pay in cash.',
  targets: [{ kind: 'offset', nid: 5, start_offset: 27, end_offset: 39 }],
};
const halves: Case = {
  ...sentence,
  selected: 'rent is due on Friday. Pay in c',
  targets: [{ kind: 'offset', nid: 5, start_offset: 4, end_offset: 35 }],
};
const korean: Case = {
  html: '<p data-nid="5">계약은 금요일에 끝난다. 서울로 보낸다.</p>',
  selected: '계약은 금요일에 끝난다. 서울로 보낸다.',
  targets: [whole(5)],
};
const lines: Case = {
  html: '<p data-nid="5">Bags: 4</p><p data-nid="6">Cups: <i>12</i></p>',
  selected: 'Bags: 4\nCups: 12',
  targets: [{ kind: 'block_range', start: { nid: 5 }, end: { nid: 6 } }],
};
const list: Case = {
  html: '<ul><li data-nid="5"><p data-nid="6">Bags</p></li><li data-nid="7"><p data-nid="8">Cups</p></li></ul>',
  selected: 'Bags\nCups',
  targets: [whole(6), whole(8)],
};
const rows = '<tr><td><p data-nid="6">A</p></td><td><p data-nid="7">1</p></td></tr>';
const table: Case = {
  html: `<table data-nid="5"><tbody>${rows}<tr><td colspan="2"><p data-nid="8">B</p></td></tr></tbody></table>`,
  selected: 'B',
  targets: [{ kind: 'cell', nid: 5, row: 1, col: 1 }],
};

test.each<[string, Case, Exclude<Revision, { kind: 'add' | 'write' }>, string]>([
  [
    'a word, and keeps its formatting',
    sentence,
    { kind: 'replace', from: 'rent', to: 'fee' },
    '<p data-nid="5">The <b>fee</b> is due on Friday. Pay in cash. Late fee costs 5%.</p>',
  ],
  [
    'words with different formatting',
    sentence,
    { kind: 'replace', from: 'The rent is', to: 'It is' },
    '<p data-nid="5">It is<b></b> due on Friday. Pay in cash. Late rent costs 5%.</p>',
  ],
  [
    'nothing if the word is missing',
    sentence,
    { kind: 'replace', from: 'deposit', to: 'fee' },
    'wordingMissing',
  ],
  [
    'a word outside of the selection',
    part,
    { kind: 'replace', from: 'Friday', to: 'Monday' },
    'wordingMissing',
  ],
  [
    'a Korean word with its particle',
    korean,
    { kind: 'replace', from: '계약', to: '임대' },
    '<p data-nid="5">임대는 금요일에 끝난다. 서울로 보낸다.</p>',
  ],
  [
    'a selected sentence',
    part,
    { kind: 'replace', to: 'Pay by card <now>.' },
    '<p data-nid="5">The <b>rent</b> is due on Friday. Pay by card &lt;now&gt;. Late rent costs 5%.</p>',
  ],
  ['several blocks by one', lines, { kind: 'replace', to: 'Nothing' }, '<p data-nid="5">Nothing</p>'],
])('replaces %s', (_name, place, revision, expected) => expect(revise(place, revision)).toBe(expected));

test.each<[string, Case, string]>([
  ['a block', sentence, ''],
  ['a sentence', part, '<p data-nid="5">The <b>rent</b> is due on Friday. Late rent costs 5%.</p>'],
  ['a list with its last item', list, ''],
  [
    'the text of a cell',
    table,
    `<table data-nid="5"><tbody>${rows}<tr><td colspan="2"><p data-nid="8"></p></td></tr></tbody></table>`,
  ],
  [
    'a row',
    { ...table, targets: [{ kind: 'cell_range', nid: 5, start_row: 1, end_row: 1 }] },
    `<table data-nid="5"><tbody>${rows}</tbody></table>`,
  ],
])('deletes %s', (_name, place, expected) => expect(revise(place, { kind: 'delete' })).toBe(expected));

test.each<[Case, number | undefined, string]>([
  [sentence, undefined, '<p data-nid="5">The <b>rent</b> is due on Friday. Pay in cash.</p>'],
  [sentence, 1, '<p data-nid="5">The <b>rent</b> is due on Friday.</p>'],
  [korean, undefined, '<p data-nid="5">계약은 금요일에 끝난다.</p>'],
  [lines, 1, '<p data-nid="5">Bags: 4</p>'],
  [part, 1, 'alreadyShort'],
  [halves, 1, '<p data-nid="5">The <b>rent</b> is due on Friday. Late rent costs 5%.</p>'],
])('leaves the first sentences: %#', (place, sentences, expected) =>
  expect(revise(place, { kind: 'shorten', sentences })).toBe(expected),
);

const items = '<li><p>Bags: 4</p></li><li><p>Cups: <i>12</i></p></li>';
test.each<[string, Case, Exclude<Revision, { kind: 'add' | 'write' }>, string]>([
  ['lines to a list', lines, { kind: 'list', style: 'bullets' }, `<ul>${items}</ul>`],
  [
    'sentences to a list',
    { ...korean },
    { kind: 'list', style: 'numbers' },
    '<ol><li><p>계약은 금요일에 끝난다.</p></li><li><p>서울로 보낸다.</p></li></ol>',
  ],
  [
    'lines to a table',
    lines,
    { kind: 'table' },
    '<table><tbody><tr><td><p>Bags</p></td><td><p>4</p></td></tr><tr><td><p>Cups</p></td><td><p><i>12</i></p></td></tr></tbody></table>',
  ],
  [
    'a list to another',
    list,
    { kind: 'list', style: 'numbers' },
    '<ol><li><p>Bags</p></li><li><p>Cups</p></li></ol>',
  ],
  ['a list to itself', list, { kind: 'list', style: 'bullets' }, 'alreadySo'],
  [
    'a table to a list',
    table,
    { kind: 'list', style: 'bullets' },
    '<ul><li><p>A: 1</p></li><li><p>B</p></li></ul>',
  ],
  [
    'a paragraph to a heading',
    korean,
    { kind: 'heading' },
    '<h2 data-nid="5">계약은 금요일에 끝난다. 서울로 보낸다.</h2>',
  ],
  ['a heading above it', part, { kind: 'heading', text: 'Terms' }, `<h2>Terms</h2>${sentence.html}`],
])('turns %s', (_name, place, revision, expected) => expect(revise(place, revision)).toBe(expected));

test.each<[string, Partial<Case>, string]>([
  ['that is gone', { targets: [whole(7)] }, 'missing'],
  ['whose text has changed', { selected: 'Pay by card.' }, 'changed'],
  [
    'that has moved in its block',
    { targets: [{ kind: 'offset', nid: 5, start_offset: 20, end_offset: 32 }] },
    '<p data-nid="5">The <b>rent</b> is due on Friday. Late rent costs 5%.</p>',
  ],
])('a place %s', (_name, change, expected) =>
  expect(revise({ ...part, ...change }, { kind: 'delete' })).toBe(expected),
);
