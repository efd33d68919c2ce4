import { expect, test } from 'vitest';
import type { FilePart } from '#shared/service-api/file-targets.ts';
import type { Block } from '../../../processing/markup-blocks.ts';
import { toMarkdown, toPlainText } from '../plain-texts.ts';
import { readFileRevision } from './read-file-revision.ts';
import { reviseContent } from './revise-content.ts';
import type { PartRevision } from './revise-part.ts';

const prices = [
  ['Part', 'Price', 'Stock'],
  ['Valve', '8,700', '2'],
  ['Filter', '400', '10'],
  ['Screw', '12.50', '300'],
];

function cells(address: string): FilePart {
  const [first = '', last = first] = address.split(':');
  const column = (cell: string) => cell.charCodeAt(0) - 64;
  const row = (cell: string) => Number(cell.slice(1));
  const range = { row_start: row(first), row_end: row(last) };
  const columns = { column_start: column(first), column_end: column(last) };
  return { kind: 'cells', range: { sheet_name: 'Sheet1', ...range, ...columns } };
}

const passage = (text: string, before = '', after = ''): FilePart => ({
  kind: 'passage',
  text,
  before,
  after,
});

function revisionOf(request: string, isOfCells: boolean): PartRevision {
  const revision = readFileRevision(request, isOfCells);
  if (typeof revision !== 'object' || revision.kind === 'add') throw new Error(`Not understood: ${request}`);
  return revision.kind === 'write' ? { kind: 'write', texts: [revision.text] } : revision;
}

/** The rows that differ afterwards. */
function changedRows(address: string, request: string) {
  const content = { title: 'Prices', blocks: [{ kind: 'table' as const, rows: structuredClone(prices) }] };
  const revised = reviseContent(content, 'xlsx', { part: cells(address) }, revisionOf(request, true));
  if (typeof revised === 'string') return revised;
  const [table] = revised.blocks;
  const isOld = (row: string[]) => prices.some((old) => `${old}` === `${row}`);
  return table?.kind === 'table' && [table.rows.length, ...table.rows.filter((row) => !isOld(row))];
}

test.each<[string, string, unknown]>([
  ['B2', 'Change it to 9,000', [4, ['Valve', '9,000', '2']]],
  ['B2:C4', 'Replace 8700 with 9000', [4, ['Valve', '9000', '2']]],
  ['B2:B3', 'Replace 400 with 500', [4, ['Filter', '500', '10']]],
  ['B2', 'Change the price to 5', [4, ['Valve', '5', '2']]],
  ['B1:B2', 'Replace price with cost', [4, ['Part', 'cost', 'Stock']]],
  ['B2:C3', 'Replace 70 with 80', 'wordingMissing'],
  ['C2:C3', 'Replace 8700 with 9000', 'wordingMissing'],
  ['B1:B3', 'Raise the prices by 10%', [4, ['Valve', '9,570', '2'], ['Filter', '440', '10']]],
  ['B4', 'Lower it by 10%', [4, ['Screw', '11.25', '300']]],
  ['A1:A4', 'Raise it by 10%', 'noNumbers'],
  ['A3', 'Add a row: Nut, 5', [5, ['Nut', '5', '']]],
  ['A3', 'Add a row: 1, 2, 3, 4', 'tooManyCells'],
  ['A1:C4', 'Add a total row', [5, ['total', '9,112.5', '312']]],
  ['B2:B3', 'Add a total row', [5, ['total', '9,100', '12']]],
  ['B3', 'Delete this row', [3]],
  ['B2:C2', 'Clear it', [4, ['Valve', '', '']]],
  ['C2', 'Write "sold out" here', [4, ['Valve', '8,700', 'sold out']]],
  ['B3', 'Make it a list', 'noParagraphs'],
  ['D9', 'Change it to 5', 'missing'],
])('%s: %s', (address, request, expected) => expect(changedRows(address, request)).toEqual(expected));

const rules: Block[] = [
  { kind: 'heading', text: 'Hotels' },
  { kind: 'paragraph', text: 'Up to 90 a night. Ask first. Keep the bill.' },
  { kind: 'paragraph', text: 'Ask first.', mark: '•' },
  { kind: 'heading', text: 'Trains' },
  { kind: 'paragraph', text: 'By rail. Ask first.' },
];

function reviseText(part: FilePart | undefined, request: string) {
  const content = { title: 'Travel', blocks: structuredClone(rules) };
  const revised = reviseContent(content, 'pdf', { part }, revisionOf(request, false));
  return typeof revised === 'string' ? revised : toPlainText(revised).trim().split('\n\n').slice(1);
}

const [hotels, up, ask, trains, rail] = [
  'Hotels',
  'Up to 90 a night. Ask first. Keep the bill.',
  '• Ask first.',
  'Trains',
  'By rail. Ask first.',
];

test.each<[string, FilePart | undefined, string, unknown]>([
  [
    'a word',
    passage('Up to 90 a\nnight.'),
    'Replace 90 with 80',
    [hotels, up.replace('90', '80'), ask, trains, rail],
  ],
  [
    'the one of several that was meant',
    passage('Ask first.', 'By rail.'),
    'Delete this sentence',
    [hotels, up, ask, trains, 'By rail.'],
  ],
  ['one of several, nobody knows which', passage('Ask first.'), 'Delete it', 'ambiguous'],
  [
    'over paragraphs, with the mark of a list',
    passage('Keep the bill. • Ask first. Trains'),
    'Delete it',
    [hotels, 'Up to 90 a night. Ask first.', rail],
  ],
  [
    'in a new wording',
    passage('By rail.'),
    "Change it to 'By bus.'",
    [hotels, up, ask, trains, 'By bus. Ask first.'],
  ],
  ['shorter', passage(up), 'Shorten it to one sentence', [hotels, 'Up to 90 a night.', ask, trains, rail]],
  [
    'as a list',
    passage(up),
    'Make it a numbered list',
    [hotels, '1. Up to 90 a night.', '2. Ask first.', '3. Keep the bill.', ask, trains, rail],
  ],
  [
    'of a paragraph, as a list',
    passage('Ask first.', 'night.', 'Keep'),
    'Make it a list',
    [hotels, 'Up to 90 a night.', '• Ask first.', 'Keep the bill.', ask, trains, rail],
  ],
  [
    'of a paragraph, as a heading',
    passage('Ask first', 'By rail.'),
    'Make it a heading',
    [hotels, up, ask, trains, 'By rail.', 'Ask first.'],
  ],
  [
    'with a heading',
    passage('By rail.'),
    "Add the heading 'Far away'",
    [hotels, up, ask, trains, 'Far away', rail],
  ],
  [
    'with one more',
    passage('By rail.'),
    'Add that buses are fine',
    [hotels, up, ask, trains, rail, 'Buses are fine.'],
  ],
  ['gone', passage('By plane.'), 'Delete it', 'missing'],
  ['no table', passage('By rail.'), 'Add a row: 1, 2', 'noRows'],
  [
    'everywhere',
    undefined,
    'Replace Ask first with Tell us',
    [hotels, up.replace('Ask first', 'Tell us'), '• Tell us.', trains, 'By rail. Tell us.'],
  ],
  ['of a whole file, gone', undefined, 'Delete it', 'unselected'],
  ['of a whole file, in a new wording', undefined, 'Change it to 5', 'unselected'],
  ['of two, shorter', passage(`Ask first. ${'Trains'}`), 'Shorten it', 'alreadyShort'],
  ['that is a slide, gone', { kind: 'slide', number: 2 }, 'Delete this slide', [trains, rail]],
  [
    'that is a slide, with one more',
    { kind: 'slide', number: 2 },
    'Add that pets pay',
    [hotels, up, ask, 'Pets pay.', trains, rail],
  ],
  ['that is no slide', { kind: 'slide', number: 4 }, 'Delete it', 'missing'],
])('a passage %s', (_what, part, request, expected) => expect(reviseText(part, request)).toEqual(expected));

test('a passage is found although its preview shows other signs', () => {
  const part = passage('90 a night. Ask ﬁrst.', 'Up to');
  expect(reviseText(part, 'Delete it')).toEqual([hotels, 'Up to Keep the bill.', ask, trains, rail]);
});

test('the title can be chosen, too, and stays one', () => {
  const content = { title: 'Travel', blocks: structuredClone(rules) };
  const revised = reviseContent(content, 'md', { part: passage('Travel') }, { kind: 'replace', to: 'Trips' });
  expect(typeof revised === 'object' && toMarkdown(revised)).toMatch(/^# Trips\n\n## Hotels\n/);
});

test('a part that reads differently in the newest version stays as it is', () => {
  const table = (rows: string[][]) => ({ title: '', blocks: [{ kind: 'table' as const, rows }] });
  const newest = () =>
    table([...prices.slice(0, 2), ['Nut', '5', '1'], ...prices.slice(2)].map((row) => [...row]));
  const revise = (part: FilePart) =>
    reviseContent(newest(), 'csv', { part, seen: table(prices) }, { kind: 'replace', to: '1' });
  expect(revise(cells('B3'))).toBe('changed');
  expect(revise(cells('B2'))).toEqual(
    table([['Part', 'Price', 'Stock'], ['Valve', '1', '2'], ['Nut', '5', '1'], ...prices.slice(2)]),
  );
  // In the newest version, another part has the price that was chosen.
  const seen = table([...prices.slice(0, 2), ['Bolt', '5', '1']]);
  expect(reviseContent(newest(), 'csv', { part: cells('B3'), seen }, { kind: 'delete' })).toBe('changed');
});

function withTotal(amounts: readonly string[]): string | undefined {
  const rows = [['Item', 'Amount'], ...amounts.map((amount, i) => [`No. ${i}`, amount]), ['Subtotal', '7']];
  const revision = revisionOf('Add a total row', true);
  const content = { title: '', blocks: [{ kind: 'table' as const, rows }] };
  const revised = reviseContent(content, 'csv', { part: cells('B2') }, revision);
  const [table] = typeof revised === 'object' ? revised.blocks : [];
  return table?.kind === 'table' ? table.rows.at(-1)?.[1] : undefined;
}

test.each([
  [['5', '−2'], '3'],
  [['△500원', '1,200원'], '700원'],
  [['1', '0.125'], '1.125'],
  [['£5', '$5'], ''],
  [['5', '2 to 3'], ''],
  [['5', ''], '5'],
])('the total of %j is "%s"', (amounts, total) => expect(withTotal(amounts)).toBe(total));

test('years, months and numbers of things are no amounts', () => {
  const revise = (rows: string[][], part: FilePart, request: string) => {
    const content = { title: '', blocks: [{ kind: 'table' as const, rows }] };
    const revised = reviseContent(content, 'csv', { part }, revisionOf(request, true));
    const [table] = typeof revised === 'object' ? revised.blocks : [];
    return table?.kind === 'table' ? table.rows : revised;
  };
  const sales = [
    ['월', '2025', '2026'],
    ['1월', '100', '200'],
  ];
  expect(revise(sales, cells('A1:C2'), '10% 올려 줘')).toEqual([sales[0], ['1월', '110', '220']]);
  const orders = [
    ['Customer', 'Order no.', 'Year', 'Price'],
    ['Fox', '41', '2025', '5'],
    ['Wren', '42', '2026', '6'],
  ];
  expect(revise(orders, cells('A2'), 'Add a total row')).toEqual([...orders, ['total', '', '', '11']]);
});

test('a very long table gets a total, too', () => {
  expect(withTotal(Array.from({ length: 200_000 }, () => '1'))).toBe('200000');
});

test.each([
  ['−5', '−5.5'],
  ['△1,000원', '△1,100원'],
  ['-$20', '-$22'],
])('%s raised by 10%% is %s', (amount, raised) => {
  const content = { title: '', blocks: [{ kind: 'table' as const, rows: [[amount]] }] };
  const revision = revisionOf('Raise it by 10%', true);
  expect(reviseContent(content, 'csv', { part: cells('A1') }, revision)).toMatchObject({
    blocks: [{ rows: [[raised]] }],
  });
});
