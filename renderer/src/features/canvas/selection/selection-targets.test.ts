// @vitest-environment jsdom
import { Editor } from '@tiptap/core';
import { CellSelection } from '@tiptap/pm/tables';
import { afterEach, expect, test } from 'vitest';
import { canvasExtensions } from '../model/extensions.ts';
import { readDocument } from '../model/html.ts';
import { resolveSelectionTargets } from './selection-targets.ts';

let editor: Editor;
afterEach(() => editor.destroy());

function open(html: string): void {
  editor = new Editor({ element: document.createElement('div'), extensions: canvasExtensions });
  const doc = readDocument(editor.schema, html);
  editor.commands.setContent(doc.toJSON());
}

/** Selects from the beginning of one text to the end of another. */
function select(first: string, last: string): void {
  let [from, to] = [-1, -1];
  editor.state.doc.descendants((node, position) => {
    const text = node.text ?? '';
    if (from < 0 && text.includes(first)) from = position + text.indexOf(first);
    if (text.includes(last)) to = position + text.indexOf(last) + last.length;
  });
  editor.commands.setTextSelection({ from, to });
}

const html = `
  <p data-nid="5">one two three</p><p data-nid="6">four <b>five</b> six</p>
  <ul><li data-nid="7"><p data-nid="8">seven</p></li></ul>
  <table data-nid="9"><tr><td><p data-nid="10">eight</p></td><td>nine</td></tr><tr><td>ten</td><td></td></tr></table>
  <hr data-nid="12"><p data-nid="13">eleven</p>
  <table data-nid="14"><tr><td>twelve</td></tr></table><p>thirteen</p>`;

test.each<[string, string, object[]]>([
  ['one', 'three', [{ kind: 'block', nid: 5 }]],
  ['two', 'two', [{ kind: 'offset', nid: 5, start_offset: 4, end_offset: 7 }]],
  ['two', 'four', [{ kind: 'block_range', start: { nid: 5, offset: 4 }, end: { nid: 6, offset: 4 } }]],
  ['one', ' six', [{ kind: 'block_range', start: { nid: 5 }, end: { nid: 6 } }]],
  [
    'five',
    'sev',
    [
      { kind: 'offset', nid: 6, start_offset: 5, end_offset: 13 },
      { kind: 'offset', nid: 8, start_offset: 0, end_offset: 3 },
    ],
  ],
  ['eight', 'eig', [{ kind: 'cell', nid: 9, row: 0, col: 0 }]],
  ['nine', 'ten', [{ kind: 'cell_range', nid: 9, start_row: 0, end_row: 1 }]],
  ['seven', 'eleven', [8, 9, 12, 13].map((nid) => ({ kind: 'block', nid }))],
])('from "%s" to "%s"', (first, last, targets) => {
  open(html);
  select(first, last);
  expect(resolveSelectionTargets(editor)).toMatchObject({ status: 'ok', targets });
});

test.each([
  ['eight', 'twelve', 'unsupported_selection'],
  ['thirteen', 'thirteen', 'missing_nid'],
])('from "%s" to "%s" there are no targets', (first, last, status) => {
  open(html);
  select(first, last);
  expect(resolveSelectionTargets(editor)).toEqual({ status });
});

test('empty cells can be asked about, an empty selection not', () => {
  open('<table data-nid="9"><tr><td></td><td></td></tr></table>');
  expect(resolveSelectionTargets(editor)).toEqual({ status: 'empty_selection' });
  editor.view.dispatch(editor.state.tr.setSelection(CellSelection.create(editor.state.doc, 2, 6)));
  expect(resolveSelectionTargets(editor)).toMatchObject({
    status: 'ok',
    selectedContent: '',
    targets: [{ kind: 'cell_range', nid: 9, start_row: 0, end_row: 0 }],
  });
});

test('a selection that ends in the empty paragraph at the end includes the block before it', () => {
  open('<p data-nid="1">one</p><h1 data-nid="2">two</h1>');
  editor.commands.setTextSelection({ from: 1, to: editor.state.doc.content.size - 1 });
  expect(resolveSelectionTargets(editor)).toMatchObject({
    targets: [{ kind: 'block_range', start: { nid: 1 }, end: { nid: 2 } }],
  });
});
