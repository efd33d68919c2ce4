import type { Editor } from '@tiptap/core';
import type { Command } from '@tiptap/pm/state';
import { addColumnAfter, CellSelection, deleteColumn } from '@tiptap/pm/tables';
import { type ColumnWidths, columnWidthsOf } from '../../model/column-widths.ts';
import { getEditorView } from '../../model/documents.ts';
import { runAsStep } from './run-as-step.ts';
import { getTableContext, type TableContext } from './table-context.ts';
import { insertColumnWidth, removeColumnWidth } from './width-changes.ts';

export function selectTableColumn(editor: Editor, column: number): boolean {
  return selectCells(editor, ({ height }) => [
    [0, column],
    [height - 1, column],
  ]);
}

export function selectTableRow(editor: Editor, row: number): boolean {
  return selectCells(editor, ({ width }) => [
    [row, 0],
    [row, width - 1],
  ]);
}

type Slot = readonly [row: number, column: number];

function selectCells(editor: Editor, corners: (map: TableContext['map']) => readonly [Slot, Slot]): boolean {
  const [context, view] = [getTableContext(editor), getEditorView(editor)];
  if (!context || !view) return false;
  const { map, tablePos } = context;
  const [anchor, head] = corners(map).map(([row, column]) => map.map[row * map.width + column]);
  if (anchor === undefined || head === undefined) return false;
  const { doc, tr } = view.state;
  view.focus();
  view.dispatch(tr.setSelection(CellSelection.create(doc, tablePos + 1 + anchor, tablePos + 1 + head)));
  return true;
}

/** Behind the last of the selected columns. */
export function addColumnRight(editor: Editor): boolean {
  return changeColumns(editor, addColumnAfter, (widths, { selectionRect }) =>
    insertColumnWidth(widths, selectionRect.right),
  );
}

export function deleteTableColumn(editor: Editor): boolean {
  return changeColumns(editor, deleteColumn, (widths, { selectionRect: { left, right } }) =>
    removeColumnWidth(widths, left, right - left),
  );
}

/** The widths change with the columns, so that one undo brings back both. */
function changeColumns(
  editor: Editor,
  command: Command,
  follow: (widths: ColumnWidths, context: TableContext) => ColumnWidths | null,
): boolean {
  const context = getTableContext(editor);
  if (!context) return false;
  const widths = columnWidthsOf(context.table);
  return runAsStep(editor, (state, dispatch) =>
    command(state, (transaction) => {
      if (widths) transaction.setNodeAttribute(context.tablePos, 'canvasColWidths', follow(widths, context));
      dispatch?.(transaction);
    }),
  );
}
