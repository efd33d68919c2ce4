// @vitest-environment jsdom
import { Editor } from '@tiptap/core';
import { CellSelection, TableMap } from '@tiptap/pm/tables';
import { afterEach, describe, expect, test } from 'vitest';
import '#renderer/shared/testing/missing-features.ts';
import { canvasExtensions } from '../../model/extensions.ts';
import { canonicalizeCanvasHtml, htmlOf, readDocument } from '../../model/html.ts';
import { areAlike } from '../../sync/content.ts';
import { showDocument } from '../../sync/show-document.ts';
import { undoRedoNoScroll } from '../../sync/undo.ts';
import {
  addColumnRight,
  addRowBelow,
  deleteTableColumn,
  selectTableColumn,
  selectTableRow,
} from './columns-and-rows.ts';
import { activeBorderKinds, cycleCellAlign, setCellBackground, toggleCellBorder } from './format-cells.ts';
import { moveColumn, moveRow } from './move.ts';
import { getTableContext, type TableContext } from './table-context.ts';

/**
 * Must equal the border that format-cells.ts writes, which isn't exported there.
 */
const EMPHASIZED = '2px solid #6b7280';

/**
 * The helpers below read this variable, so a test has to call `openTable` before any of them.
 */
let editor: Editor;
afterEach(() => editor.destroy());

/** Opens a table that is given in lines like "a b* c". Stars mark the corners of the selection. */
function openTable(lines: readonly string[], attributes = ''): Editor {
  // Cells are separated by single spaces: "a*>2 b" becomes one cell over two columns with the text
  // "a*", and a second one with "b".
  const rows = lines.map((line) => `<tr>${line.split(' ').map(htmlOfCell).join('')}</tr>`);
  const html = `<p>before</p><table ${attributes}>${rows.join('')}</table>`;
  editor = new Editor({
    element: document.createElement('div'),
    extensions: [...canvasExtensions, undoRedoNoScroll],
  });
  showDocument(editor, readDocument(editor.schema, html));
  // Filled in document order, so the first star is the anchor of the selection and the second its
  // head.
  const corners: number[] = [];
  editor.state.doc.descendants((node, position) => {
    // Matches the roles of both plain and header cells, as "cell" and "header_cell" have the same
    // ending.
    if (node.type.spec.tableRole?.endsWith('cell') && node.textContent.includes('*')) corners.push(position);
  });
  const [anchor = 0, head] = corners;
  editor.view.dispatch(
    head === undefined
      ? editor.state.tr
      : editor.state.tr.setSelection(CellSelection.create(editor.state.doc, anchor, head)),
  );
  // With a single star the cursor is put into that cell: one position further is inside the cell,
  // two are inside its paragraph.
  if (head === undefined) editor.commands.setTextSelection(anchor + 2);
  return editor;
}

/** "a" is a cell, "A" a header cell, "a>2" one over two columns, "a^2" one over two rows. */
function htmlOfCell(cell: string): string {
  // Only the first character decides. The text keeps its case and its star, and just the marks for
  // spans are cut out below.
  const tag = /^[A-Z]/.test(cell) ? 'th' : 'td';
  const [, columns] = />(\d)/.exec(cell) ?? [];
  const [, rows] = /\^(\d)/.exec(cell) ?? [];
  const spans = `${columns ? ` colspan="${columns}"` : ''}${rows ? ` rowspan="${rows}"` : ''}`;
  return `<${tag}${spans}>${cell.replace(/[>^]\d/g, '')}</${tag}>`;
}

/**
 * Read anew on each call, since the table and its position map are replaced by every change.
 */
function context(): TableContext {
  const found = getTableContext(editor);
  if (!found) throw new Error('The selection stands in no table');
  return found;
}

/** The table in lines, with a letter for each cell. Capitals are header cells. */
function lines(): string[] {
  const { table, map } = context();
  // The map has an entry for each slot of the grid, so a merged cell shows up several times: "a>2
  // b" reads as "aab".
  const letters = map.map.map((offset) => {
    const cell = table.nodeAt(offset);
    // An added cell has no text yet and appears as "_".
    const letter = cell?.textContent.replace('*', '') || '_';
    return cell?.type.name === 'tableHeader' ? letter.toUpperCase() : letter.toLowerCase();
  });
  // Cuts the flat list into rows: with a width of 3, row 1 takes the entries 3 to 5.
  return Array.from({ length: map.height }, (_, row) =>
    letters.slice(row * map.width, (row + 1) * map.width).join(''),
  );
}

const widths = () => context().table.attrs.canvasColWidths;
const bordersOf = () =>
  context().map.map.map((offset) => {
    const style = context().table.nodeAt(offset)?.attrs.canvasCellStyle ?? {};
    // This order fixes how expected values are spelled: a cell with its left and top borders
    // emphasized is "TL", never "LT".
    return ['Top', 'Right', 'Bottom', 'Left']
      .filter((side) => style[`border${side}`] === EMPHASIZED)
      .map((side) => side[0])
      .join('');
  });

/**
 * Each case has a name, the table, the change, a function that reads the result, and the expected
 * result. In "columns that a merged cell joins", column 1 lies under the cell over columns 0 to 2,
 * so all three move past "b", and "defgh" becomes "gdefh". The cases that move something expect
 * header cells in the first row, even where the table began with plain ones.
 */
const changes: [string, readonly string[], (editor: Editor) => boolean, () => unknown, unknown][] = [
  ['all borders', ['a* b*', 'c d'], (e) => toggleCellBorder(e, 'all'), bordersOf, ['TRBL', 'TRBL', '', '']],
  [
    'outer borders',
    ['a* b', 'c d*'],
    (e) => toggleCellBorder(e, 'outer'),
    bordersOf,
    ['TL', 'TR', 'BL', 'RB'],
  ],
  ['inner borders', ['a* b', 'c d*'], (e) => toggleCellBorder(e, 'inner'), bordersOf, ['RB', 'B', 'R', '']],
  [
    'lines between rows',
    ['a* b', 'c d*'],
    (e) => toggleCellBorder(e, 'horizontal'),
    bordersOf,
    ['B', 'B', '', ''],
  ],
  ['the right border', ['a* b', 'c d*'], (e) => toggleCellBorder(e, 'right'), bordersOf, ['', 'R', '', 'R']],
  [
    'borders around a merged cell',
    ['a*>2 b', 'c d e*'],
    (e) => toggleCellBorder(e, 'top'),
    bordersOf,
    ['T', 'T', 'T', '', '', ''],
  ],
  ['a column after merged cells', ['a*>2 b', 'c d e'], addColumnRight, lines, ['aa_b', 'cd_e']],
  ['two deleted columns', ['a* b* c', 'd e f'], deleteTableColumn, lines, ['c', 'f']],
  ['a column moved to the right', ['A* B C', 'd e f'], (e) => moveColumn(e, at(0, 2)), lines, ['BCA', 'efd']],
  ['a column moved to the left', ['A* B C', 'd e f'], (e) => moveColumn(e, at(2, 0)), lines, ['CAB', 'fde']],
  [
    'columns that a merged cell joins',
    ['a*>3 b c', 'd e f g h'],
    (e) => moveColumn(e, at(1, 3)),
    lines,
    ['BAAAC', 'gdefh'],
  ],
  ['a row moved to the top', ['A* B', 'c d', 'e f'], (e) => moveRow(e, at(2, 0)), lines, ['EF', 'ab', 'cd']],
  [
    'rows that a merged cell joins',
    ['a* b', 'c^2 d', 'e', 'f g'],
    (e) => moveRow(e, at(0, 1)),
    lines,
    ['CD', 'Ce', 'ab', 'fg'],
  ],
];

/**
 * Needs an open table for its position, which is why the cases call it inside functions that run
 * later, not while the list is built.
 */
function at(from: number, to: number) {
  return { from, to, tablePos: context().tablePos };
}

describe('one undo reverts, and one redo repeats', () => {
  test.each(changes)('%s', (_case, table, change, read, expected) => {
    // A state is immutable, so this one still holds the document from before the change when the
    // undo is checked.
    const { state } = openTable(table, 'data-canvas-col-widths="1,2"');
    expect(change(editor)).toBe(true);
    expect(read()).toEqual(expected);
    const html = htmlOf(editor.state.doc);
    // After saving and loading, the document must not count as changed.
    expect(areAlike(readDocument(editor.schema, html), editor.state.doc)).toBe(true);
    editor.commands.undo();
    // `eq` compares attributes too, so widths, styles and spans must also be back after a single
    // undo.
    expect(editor.state.doc.eq(state.doc)).toBe(true);
    editor.commands.redo();
    expect(htmlOf(editor.state.doc)).toBe(html);
    // The written HTML must already be in canonical form, so canonicalizing it again changes
    // nothing.
    expect(canonicalizeCanvasHtml(html)).toBe(html);
  });
});

// The widths add up to 10000 before and after. A third column gets a third of that, and the first
// column takes the remainder: 3334 + 3333 + 3333.
test.each([
  ['a new column gets an equal share', [5000, 5000], addColumnRight, [3334, 3333, 3333]],
  ['a single remaining column has no width', [5000, 5000], deleteTableColumn, null],
  ['a moved column keeps its width', [7000, 3000], (e: Editor) => moveColumn(e, at(0, 1)), [3000, 7000]],
  ['a moved row changes no widths', [7000, 3000], (e: Editor) => moveRow(e, at(0, 1)), [7000, 3000]],
])('%s', (_case, before, change, after) => {
  // The array turns into "5000,5000" inside the template string.
  const { state } = openTable(['a* b', 'c d'], `data-canvas-col-widths="${before}"`);
  change(editor);
  expect(widths()).toEqual(after);
  editor.commands.undo();
  expect(editor.state.doc.eq(state.doc)).toBe(true);
});

// After "top", the outer borders are only partly emphasized, so "outer" completes them instead of
// clearing them. The first "all" likewise adds the missing inner lines, and only the second one
// clears everything.
test('borders lose their emphasis if all have it, and otherwise all get it', () => {
  openTable(['a* b', 'c d*']);
  toggleCellBorder(editor, 'top');
  toggleCellBorder(editor, 'outer');
  expect(activeBorderKinds(context())).toEqual(['outer', 'top', 'bottom', 'left', 'right']);
  toggleCellBorder(editor, 'all');
  toggleCellBorder(editor, 'all');
  expect(bordersOf()).toEqual(['', '', '', '']);
  // Four positions lead into the table, its first row, its first cell and that cell's paragraph. A
  // single cell has no inner lines, so the toggle finds nothing to do.
  editor.commands.setTextSelection(context().tablePos + 4);
  const { doc } = editor.state;
  toggleCellBorder(editor, 'inner');
  // `toBe` is stricter than `eq`: the document must be the same object, which shows that no step
  // was made.
  expect(editor.state.doc).toBe(doc);
});

test('selected cells change their alignment together, and white removes their background', () => {
  openTable(['a* b*', 'c d']);
  const read = (name: string) =>
    context().map.map.map((offset) => context().table.nodeAt(offset)?.attrs[name]);
  // Four turns go once around the cycle and back to its start.
  const aligns = ['center', 'right', 'left', 'center'].map((align) => {
    cycleCellAlign(editor);
    // Cells without an alignment join as empty strings, so the two trailing commas stand for the
    // unselected second row.
    return read('align').join() === `${align},${align},,`;
  });
  expect(aligns).toEqual([true, true, true, true]);
  setCellBackground(editor, '#FFEE00');
  expect(read('canvasCellStyle')).toEqual([
    { backgroundColor: '#ffee00' },
    { backgroundColor: '#ffee00' },
    null,
    null,
  ]);
  // Capitals and spaces must not hide that this is white. The style becomes null again, not an
  // empty object.
  setCellBackground(editor, ' #FFFFFF ');
  expect(read('canvasCellStyle')).toEqual([null, null, null, null]);
});

test('the first row and column keep their style when rows and columns are moved or added', () => {
  openTable(['A* B', 'c d']);
  const { tablePos, map } = context();
  const { tr } = editor.state;
  // In this table of two by two, slots 0 and 1 are the first row, and the even slots 0 and 2 the
  // first column.
  for (const [slot, offset] of map.map.entries()) {
    // Setting an attribute shifts no positions, so the offsets of the old map hold for the whole
    // loop.
    if (slot < 2) tr.setNodeAttribute(tablePos + 1 + offset, 'canvasHeaderBackground', 'gray');
    if (slot % 2 === 0) tr.setNodeAttribute(tablePos + 1 + offset, 'canvasFirstColumnBorderRight', 'strong');
  }
  editor.view.dispatch(tr);
  const looks = () =>
    context().map.map.map((offset) => {
      const { attrs } = context().table.nodeAt(offset) ?? {};
      return `${attrs?.canvasHeaderBackground ?? ''}${attrs?.canvasFirstColumnBorderRight ?? ''}`;
    });
  const before = looks();
  moveRow(editor, at(1, 0));
  moveColumn(editor, at(1, 0));
  // The row move turns AB/cd into CD/ab, and the column move then gives DC/ba. The looks are
  // expected to stay with the slots, not to travel with the cells.
  expect(lines()).toEqual(['DC', 'ba']);
  expect(looks()).toEqual(before);
  addColumnRight(editor);
  addRowBelow(editor);
  // Three entries make a row now. The added column is gray only at the top, and the added row
  // strong only at the left.
  expect(looks()).toEqual(['graystrong', 'gray', 'gray', 'strong', '', '', 'strong', '', '']);
});

test('columns and rows are selected as a whole, also beside merged cells', () => {
  openTable(['a*>2 b', 'c d e']);
  selectTableColumn(editor, 1);
  // Column 1 runs through the cell merged over columns 0 and 1. The check leaves the left edge
  // open.
  expect(context().selectionRect).toMatchObject({ top: 0, bottom: 2, right: 2 });
  selectTableRow(editor, 1);
  // Right and bottom are exclusive: row 1 ends at 2, and three columns end at 3.
  expect(context().selectionRect).toEqual({ left: 0, top: 1, right: 3, bottom: 2 });
});

test('widths that no longer fit the columns are removed, and restored by an undo', () => {
  const { state } = openTable(['a* b', 'c d'], 'data-canvas-col-widths="7000,3000"');
  // A command of the library, which doesn't adjust the widths as `addColumnRight` does. Two widths
  // would be left for three columns.
  editor.commands.addColumnBefore();
  expect(TableMap.get(context().table).width).toBe(3);
  expect(widths()).toBe(null);
  editor.commands.undo();
  expect(editor.state.doc.eq(state.doc)).toBe(true);
});

test('quick changes are undone one by one, but the colours of one choice together', () => {
  openTable(['a* b', 'c d']);
  const { doc } = editor.state;
  addColumnRight(editor);
  const withColumn = editor.state.doc;
  addColumnRight(editor);
  // The same object goes to all three calls, which ties them into one step. The two calls of
  // `addColumnRight` share nothing and stay separate.
  const choice = { isBegun: false };
  for (const color of ['#ff0000', '#ff8800', '#ffee00']) setCellBackground(editor, color, choice);
  editor.commands.undo();
  // Both added columns are still there, 2 + 1 + 1, so the first undo took back just the colours.
  expect(context().map.width).toBe(4);
  expect(htmlOf(editor.state.doc)).not.toContain('background');
  editor.commands.undo();
  expect(editor.state.doc.eq(withColumn)).toBe(true);
  editor.commands.undo();
  expect(editor.state.doc.eq(doc)).toBe(true);
});
