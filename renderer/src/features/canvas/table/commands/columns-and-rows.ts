/*
 * Selects, adds and deletes columns and rows of the table that the selection stands in. Each
 * change runs a command of the table library and then extends the same transaction with what that
 * command doesn't know about: the column widths and the look of the table. The table's state from
 * before the command serves as the source for both. Without a table, the functions return false
 * and dispatch nothing.
 */
import type { Editor } from '@tiptap/core';
import type { Command, Transaction } from '@tiptap/pm/state';
import { addColumnAfter, addRowAfter, deleteColumn } from '@tiptap/pm/tables';
import { type ColumnWidths, columnWidthsOf } from '../../model/column-widths.ts';
import { getEditorView } from '../../model/editor-view.ts';
import { type Axis, selectionAlong } from './move.ts';
import { runAsStep } from './run-as-step.ts';
import { getTableContext, type TableContext } from './table-context.ts';
import { keepLook, tableLook } from './table-look.ts';
import { insertColumnWidth, removeColumnWidth } from './width-changes.ts';

export function selectTableColumn(editor: Editor, column: number): boolean {
  return selectAlong('column', editor, column);
}

export function selectTableRow(editor: Editor, row: number): boolean {
  return selectAlong('row', editor, row);
}

function selectAlong(axis: Axis, editor: Editor, index: number): boolean {
  const [context, view] = [getTableContext(editor), getEditorView(editor)];
  if (!context || !view) return false;
  const { map, tablePos } = context;
  // The index counts from 0, so in a table of three columns 2 is the last one accepted.
  if (index >= (axis === 'column' ? map.width : map.height)) return false;
  const { doc, tr } = view.state;
  view.focus();
  view.dispatch(tr.setSelection(selectionAlong(axis, doc, tablePos, index)));
  return true;
}

/** Adds a column to the right of the selected ones. */
export function addColumnRight(editor: Editor): boolean {
  return changeTable(editor, addColumnAfter, (transaction, context) => {
    // The right edge is exclusive, so it is also the index of the new column: with only the first
    // column selected it is 1, and the new width goes in after the first.
    const { right } = context.selectionRect;
    changeWidths(transaction, context, (widths) => insertColumnWidth(widths, right));
    keepLook(transaction, context.tablePos, tableLook(context.table));
  });
}

export function deleteTableColumn(editor: Editor): boolean {
  return changeTable(editor, deleteColumn, (transaction, context) => {
    // Both edges come from the table before the deletion, as do the widths. Columns 1 and 2 give
    // left 1 and right 3, so two widths are removed from index 1.
    const { left, right } = context.selectionRect;
    changeWidths(transaction, context, (widths) => removeColumnWidth(widths, left, right - left));
  });
}

export function addRowBelow(editor: Editor): boolean {
  return changeTable(editor, addRowAfter, (transaction, { table, tablePos }) =>
    keepLook(transaction, tablePos, tableLook(table)),
  );
}

/** Adds the changes by `follow` to those of the command, so that one undo reverts both. */
function changeTable(
  editor: Editor,
  command: Command,
  follow: (transaction: Transaction, context: TableContext) => void,
): boolean {
  // Has to be read before the command runs, since `follow` needs the old table and selection,
  // while its transaction already contains the new table.
  const context = getTableContext(editor);
  if (!context) return false;
  return runAsStep(editor, (state, dispatch) =>
    command(state, (transaction) => {
      follow(transaction, context);
      dispatch?.(transaction);
    }),
  );
}

function changeWidths(
  transaction: Transaction,
  { table, tablePos }: TableContext,
  change: (widths: ColumnWidths) => ColumnWidths | null,
): void {
  const widths = columnWidthsOf(table);
  // The position from before the command still fits, because the command changes only the inside
  // of the table. A table without widths stays without them, and a null from `change` clears them.
  if (widths) transaction.setNodeAttribute(tablePos, 'canvasColWidths', change(widths));
}
