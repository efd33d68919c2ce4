// @vitest-environment jsdom
import { Editor } from '@tiptap/core';
import { afterEach, describe, expect, test } from 'vitest';
import { normalizeCellColor, normalizeCssBorder, parseCellStyle } from './cell-style.ts';
import { columnWidthPercent, evenColumnWidths, readColumnWidths } from './column-widths.ts';
import { applyHistoryCommit, patchNodeIds, replaceDocumentSilently } from './documents.ts';
import { canvasExtensions } from './extensions.ts';
import { canonicalEditorHtml, canonicalizeCanvasHtml, parseCanvasHtml } from './html.ts';

let editor: Editor;
const open = (html: string) => {
  editor = new Editor({ element: document.createElement('div'), extensions: canvasExtensions });
  const parsed = parseCanvasHtml(editor, html);
  if (parsed) replaceDocumentSilently(editor, parsed);
  return editor;
};
afterEach(() => editor?.destroy());

const cell = (content: string, attributes = '') =>
  `<table><tbody><tr><td${attributes}>${content}</td></tr></tbody></table>`;

describe('the one form of a canvas', () => {
  test.each([
    ['nothing', '', '<p></p>'],
    ['a whole document', '<!doctype html><html><body class="x"><p>a</p></body></html>', '<p>a</p>'],
    [
      'line breaks in the markup',
      '<p>\n  a\n  <b>b</b>\n</p>\n<p>c</p>\n',
      '<p>a <strong>b</strong></p><p>c</p>',
    ],
    ['blanks that were typed', '<p>    a  b</p>', '<p>    a  b</p>'],
    [
      'ids of the service',
      '<p data-nid="7">a</p><p data-nid="0">b</p><p data-nid="2.5">c</p>',
      '<p data-nid="7">a</p><p>b</p><p>c</p>',
    ],
    ['empty paragraphs at the end', '<h1>a</h1><p></p><p></p>', '<h1>a</h1>'],
    ['scripts', '<p onclick="x()">a<script>x()</script></p><style>p {}</style>', '<p>a</p>'],
    ['links that run something', '<p><a href="javascript:x()">a</a></p>', '<p>a</p>'],
  ])('%s', (_case, html, expected) => {
    expect(canonicalizeCanvasHtml(html)).toBe(expected);
  });

  test.each([
    ['a list', '<ul><li>a</li><li><p data-nid="4">b</p></li></ul>', ['<p>a</p>', '<p data-nid="4">b</p>']],
    ['a heading beside text', 'a<h2>b</h2><b>c</b>', ['<p>a</p>', '<p>b</p>', '<p><strong>c</strong></p>']],
    ['code', '<pre><code>a\nb</code></pre>', ['<p>a<br>b</p>']],
    ['a table', '<table><tr><td>a</td><td>b</td></tr></table>', ['<p>a</p>', '<p>b</p>']],
    ['a picture', '<img src="https://a.example/b.png">', ['<img src="https://a.example/b.png">']],
  ])('%s in a cell stays in it', (_case, content, expected) => {
    const html = canonicalizeCanvasHtml(cell(content));
    expect(html.match(/<table/g)).toHaveLength(1);
    for (const part of expected) expect(html).toContain(part);
    expect(canonicalizeCanvasHtml(html)).toBe(html);
  });

  test('a bold cell becomes bold text, a normal one loses it', () => {
    expect(canonicalizeCanvasHtml(cell('a', ' style="font-weight: bold"'))).toContain(
      '<td><p><strong>a</strong></p></td>',
    );
    expect(canonicalizeCanvasHtml(cell('<b>a</b>', ' style="font-weight: 400"'))).toContain('<p>a</p>');
  });

  test('cells that claim to span the world do not', () => {
    const html = canonicalizeCanvasHtml(cell('a', ' rowspan="1000000000" colspan="3"'));
    expect(html).not.toContain('rowspan="1000000000"');
  });
});

test('widths of columns come from their own list, else from the columns, and add up', () => {
  const table = (attributes: string, columns = '') => {
    const container = document.createElement('div');
    container.innerHTML = `<table ${attributes}>${columns}<tr><td>a</td><td colspan="2">b</td></tr></table>`;
    return readColumnWidths(container.firstChild as HTMLElement);
  };
  const columns = '<colgroup><col style="width: 30%"><col width="30%"><col width="60"></colgroup>';
  expect(table('data-canvas-col-widths="1, 1,1"')).toEqual([3333, 3333, 3334]);
  expect(table('data-canvas-col-widths="5000,5000"', columns)).toEqual([2500, 2500, 5000]);
  expect(table('data-canvas-col-widths="0,5000,5000"')).toBe(null);
  expect(table('', '<colgroup><col width="30%"><col><col width="60"></colgroup>')).toBe(null);
  expect([evenColumnWidths(7), columnWidthPercent(3334)]).toEqual([
    [1428, 1428, 1428, 1428, 1428, 1428, 1432],
    '33.339999999999996%',
  ]);
});

test.each([
  ['RGBA( 255, 0,0 , 0.5)', '#ff0000'],
  ['rgba(0, 0, 0, 0)', null],
  ['rgb(256, 0, 0)', null],
  ['#ABC', '#aabbcc'],
  [' White', '#ffffff'],
  ['constructor', null],
  ['var(--x)', null],
  ['url (x)', null],
])('the colour %s of a cell is %s', (color, expected) => {
  expect(normalizeCellColor(color)).toBe(expected);
});

test('a border is kept as it is written, unless it is too long or could load something', () => {
  expect(normalizeCssBorder(' 1px  solid #D1D5DB ')).toBe('1px solid #D1D5DB');
  expect([
    normalizeCssBorder('x'.repeat(81)),
    normalizeCssBorder('url(x)'),
    normalizeCssBorder('a/b'),
  ]).toEqual([null, null, null]);
  expect(parseCellStyle('border: 1px solid #d1d5db; border-left: none')).toEqual({
    border: '1px solid #d1d5db',
    borderLeft: 'none',
  });
});

describe('ids that come with a save', () => {
  test('reach the editor without moving the caret, and can be undone by nobody', () => {
    const { state, commands } = open('<p>one</p><ul><li>two</li></ul><p></p>');
    commands.setTextSelection(3);
    const updates: unknown[] = [];
    editor.on('update', (update) => updates.push(update));
    const stamped = '<p data-nid="1">one</p><ul><li data-nid="2"><p data-nid="3">two</p></li></ul>';
    expect(patchNodeIds(editor, stamped)).toBe(true);
    expect(canonicalEditorHtml(editor)).toBe(stamped);
    expect([editor.state.selection.from, editor.can().undo(), updates]).toEqual([3, false, []]);
    expect(state.doc.eq(editor.state.doc)).toBe(false);
  });

  test.each([
    ['other text', '<p data-nid="1">two</p>'],
    ['another mark', '<p data-nid="1"><b>one</b></p>'],
    ['one block more', '<p data-nid="1">one</p><hr>'],
    ['an id that is gone', '<p>one</p>'],
  ])('are refused with %s', (_case, html) => {
    open('<p data-nid="9">one</p>');
    expect(patchNodeIds(editor, html)).toBe(false);
    expect(canonicalEditorHtml(editor)).toBe('<p data-nid="9">one</p>');
  });
});

test("an agent's edit is one undo step between those of the user", () => {
  open('<p>a</p>').commands.insertContentAt(2, 'b');
  const [before, after] = ['<p>ab</p>', '<h1>c</h1><p>d</p>'].map((html) => parseCanvasHtml(editor, html));
  if (!before || !after) throw new Error('Unreadable');
  applyHistoryCommit(editor, before, after);
  editor.commands.insertContentAt(2, 'e');
  const undone = [0, 1, 2].map(() => {
    editor.commands.undo();
    return canonicalEditorHtml(editor);
  });
  expect(undone).toEqual(['<h1>c</h1><p>d</p>', '<p>ab</p>', '<p>a</p>']);
  editor.commands.redo();
  editor.commands.redo();
  expect(canonicalEditorHtml(editor)).toBe('<h1>c</h1><p>d</p>');
  applyHistoryCommit(editor, after, after);
  editor.commands.undo();
  expect(canonicalEditorHtml(editor)).toBe('<p>ab</p>');
});
