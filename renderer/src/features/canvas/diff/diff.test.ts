// @vitest-environment jsdom
import { beforeAll, describe, expect, test } from 'vitest';
import { openTestPage } from '#renderer/shared/testing/open-test-page.ts';
import { alignSequences } from './common-subsequence.ts';
import { type CanvasDiffRow, diffCanvasHtml } from './diff-canvas.ts';
import { diffText } from './diff-text.ts';
import { countDiffChanges, selectDiffScope } from './diff-view.ts';

beforeAll(() => openTestPage());

/** The rows as text: "= same", "- deleted", "+ new", "~ before > after". Cells are in brackets. */
async function tell(before: string, after: string): Promise<string[]> {
  const sign = { equal: '=', delete: '-', insert: '+', replace: '~' };
  return (await diffCanvasHtml(before, after)).map((row: CanvasDiffRow) => {
    const one = ({
      kind,
      beforeText,
      afterText,
    }: {
      kind: keyof typeof sign;
      beforeText: string | null;
      afterText: string | null;
    }) => `${sign[kind]} ${kind === 'replace' ? `${beforeText} > ${afterText}` : (afterText ?? beforeText)}`;
    return row.type === 'block'
      ? one(row)
      : row.rows.map((cells) => `[${cells.map(one).join('|')}]`).join('');
  });
}

const table = (nid: string, ...rows: string[]) =>
  `<table${nid && ` data-nid="${nid}"`}>${rows
    .map(
      (row) =>
        `<tr>${row
          .split('|')
          .map((cell) => `<td>${cell}</td>`)
          .join('')}</tr>`,
    )
    .join('')}</table>`;

test.each<[string, string, string, string[]]>([
  ['nothing', '', '', []],
  ['a change of formatting', '<h1 data-nid="1">a</h1>', '<h2 data-nid="1"><b>a</b></h2>', ['= a']],
  [
    'an edited block that kept its id',
    '<p data-nid="1">a</p><p>b</p>',
    '<p data-nid="1">c</p><p>b</p>',
    ['~ a > c', '= b'],
  ],
  [
    'blocks that swap places',
    '<p data-nid="1">a</p><p data-nid="2">b</p>',
    '<p data-nid="2">b</p><p data-nid="1">a</p>',
    ['- a', '= b', '+ a'],
  ],
  ['more new blocks than old ones', '<p>a</p>', '<p>b</p><p>c</p>', ['~ a > b', '+ c']],
  ['a paragraph that became empty', '<p>a</p><p>b</p>', '<p>a</p><p></p>', ['= a', '- b']],
  [
    'a nested list and a quote of two paragraphs',
    '<ul><li>a<ul><li>b</li></ul></li></ul><blockquote><p>c</p><p>d</p></blockquote>',
    '<ul><li>a</li></ul><blockquote><p>c</p><p>d</p></blockquote>',
    ['~ a\nb > a', '= c\nd'],
  ],
  ['a rule and a ticked task', '<hr><p>a</p>', '<p>a</p>', ['= a']],
  ['a block in place of a table', table('1', 'a'), '<p>b</p>', ['[- a]', '+ b']],
  ['a changed cell', table('1', 'a|b'), table('1', 'a|c'), ['[= a|~ b > c]']],
  ['a new row at the end', table('1', 'a|b'), table('1', 'a|b', 'c|d'), ['[= a|= b][+ c|+ d]']],
  ['a deleted row at the end', table('1', 'a|b', 'c|d'), table('1', 'a|b'), ['[= a|= b][- c][- d]']],
  ['a row without text', table('1', 'a|b'), table('1', 'a|b', '|'), ['[= a|= b]']],
  ['another table', table('1', 'a'), table('2', 'b', 'c'), ['[- a]', '[+ b][+ c]']],
  [
    'merged cells',
    table('1', 'a|b', 'c|d'),
    '<table data-nid="1"><tr><td colspan="2">a</td></tr><tr><td>c</td><td>d</td></tr></table>',
    ['[~ a\nb > a][= c|= d]'],
  ],
])('%s', async (_case, before, after, expected) => {
  expect(await tell(before, after)).toEqual(expected);
});

describe('texts', () => {
  test.each<[string, string, string]>([
    ['cat', 'cut', 'c -a +u t'],
    ['ab', 'ab', 'ab'],
    ['👩‍👩‍👧!', '👩‍👩‍👦!', '-👩‍👩‍👧 +👩‍👩‍👦 !'],
  ])('%s becomes %s', (before, after, expected) => {
    const parts = diffText(before, after) ?? [];
    const said = parts.map(({ kind, text }) => `${{ equal: '', delete: '-', insert: '+' }[kind]}${text}`);
    expect(said.join(' ')).toBe(expected);
  });

  test('are shown whole if too much differs', () => {
    expect(diffText('a'.repeat(500), 'b'.repeat(500))).toHaveLength(2);
    expect(diffText('a'.repeat(500), 'b'.repeat(501))).toBe(null);
  });
});

test('leaving out the common beginning and end doesn’t change the steps', () => {
  let state = 1;
  const next = (most: number) => {
    state = (Math.imul(state, 1_103_515_245) + 12_345) >>> 0;
    return (state >>> 8) % most;
  };
  for (let round = 0; round < 2000; round += 1) {
    const [before, after] = [0, 1].map(() => Array.from({ length: next(9) }, () => next(3))) as [
      number[],
      number[],
    ];
    const steps = alignSequences(before.length, after.length, (i, j) => before[i] === after[j]);
    expect(steps, `${before} to ${after}`).toEqual(stepsOfWholeTable(before, after));
  }
});

function stepsOfWholeTable(before: readonly number[], after: readonly number[]): string[] {
  const length = (i: number, j: number): number => {
    if (i === before.length || j === after.length) return 0;
    return before[i] === after[j] ? length(i + 1, j + 1) + 1 : Math.max(length(i + 1, j), length(i, j + 1));
  };
  const from = (i: number, j: number): string[] => {
    if (i === before.length) return after.slice(j).map(() => 'insert');
    if (j === after.length) return before.slice(i).map(() => 'delete');
    if (before[i] === after[j]) return ['equal', ...from(i + 1, j + 1)];
    return length(i + 1, j) >= length(i, j + 1)
      ? ['delete', ...from(i + 1, j)]
      : ['insert', ...from(i, j + 1)];
  };
  return from(0, 0);
}

test('rows far from any change are hidden', async () => {
  const text = (changed: number) =>
    Array.from({ length: 10 }, (_, index) => `<p>${index === changed ? 'new' : index}</p>`).join('');
  const shown = async (changed: number) =>
    selectDiffScope(await diffCanvasHtml(text(-1), text(changed)), 'nearby').map(({ id, type }) =>
      type === 'hidden' ? id : type,
    );
  expect(await shown(0)).toEqual(['node', 'node', 'node', 'hidden:3:7']);
  expect(await shown(5)).toEqual(['hidden:0:3', ...Array(5).fill('node'), 'hidden:8:2']);
  expect(await shown(-1)).toHaveLength(10);
  expect(countDiffChanges(await diffCanvasHtml(text(-1), text(5)))).toEqual({
    inserted: 0,
    deleted: 0,
    changed: 1,
  });
});

test('a picture with another address is a change', async () => {
  const image = (src: string) =>
    `<p>a<img src="https://a.example/${src}" alt="Plan" width="640" height="480"></p>`;
  const [row] = await diffCanvasHtml(image('1.png'), image('2.png'));
  expect(row).toMatchObject({ kind: 'replace' });
  expect(JSON.stringify(row)).toMatch(/Plan · 640×480 · [0-9a-f]+/);
});
