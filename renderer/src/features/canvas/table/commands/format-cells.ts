/*
 * Reads and changes the borders, alignment and background of the selected cells. The changing
 * functions get the table context, work out a new value for each cell, and pass these pairs to one
 * shared function that writes them in a single transaction. The reading functions tell a menu what
 * the selected cells have in common. Borders are described by kinds, which are first translated
 * into sides of single cells, depending on where a cell lies in the selection.
 */
import type { Editor } from '@tiptap/core';
import type { Command } from '@tiptap/pm/state';
import type { Rect } from '@tiptap/pm/tables';
import {
  type CellStyle,
  type CellStyleKey,
  getCellStyleValue,
  setCellStyleValue,
} from '../../model/cell-style.ts';
import { type Gesture, runAsStep } from './run-as-step.ts';
import {
  commonValue,
  getTableContext,
  type SelectedCell,
  selectedCells,
  type TableContext,
} from './table-context.ts';

/**
 * Both written and compared as this exact string, so a border with any other value doesn't count
 * as emphasized.
 */
const EMPHASIZED_BORDER = '2px solid #6b7280';

const borderSides = {
  top: 'borderTop',
  right: 'borderRight',
  bottom: 'borderBottom',
  left: 'borderLeft',
} as const satisfies Record<string, CellStyleKey>;

type Side = keyof typeof borderSides;

/** In the order of the menu. */
export const borderKinds = [
  'all',
  'inner',
  'outer',
  'top',
  'horizontal',
  'bottom',
  'left',
  'vertical',
  'right',
] as const;

export type BorderKind = (typeof borderKinds)[number];

/**
 * The borders of a cell that belong to a kind. Apart from "all", lines between cells belong to the left or upper cell.
 */
function sidesOf(kind: BorderKind, { rect }: SelectedCell, selectionRect: Rect): Side[] {
  // Tells which sides of the cell lie on the edge of the selection. A merged cell is judged by its
  // whole rectangle.
  const outer: Record<Side, boolean> = {
    top: rect.top <= selectionRect.top,
    right: rect.right >= selectionRect.right,
    bottom: rect.bottom >= selectionRect.bottom,
    left: rect.left <= selectionRect.left,
  };
  const all = Object.keys(borderSides) as Side[];
  if (kind === 'all') return all;
  if (kind === 'outer') return all.filter((side) => outer[side]);
  // In a selection of two by two cells, the upper left one gets right and bottom, the upper right
  // one bottom, the lower left one right, and the last one nothing. Each inner line is thus set
  // once.
  if (kind === 'inner') return (['right', 'bottom'] as const).filter((side) => !outer[side]);
  if (kind === 'horizontal') return outer.bottom ? [] : ['bottom'];
  if (kind === 'vertical') return outer.right ? [] : ['right'];
  return outer[kind] ? [kind] : [];
}

/** The selected cells that have borders of a kind, with these borders. */
function concerned(kind: BorderKind, cells: readonly SelectedCell[], { selectionRect }: TableContext) {
  // Cells without a matching side are dropped, so they neither count when the state is determined
  // nor get written.
  return cells
    .map((cell) => ({ cell, keys: sidesOf(kind, cell, selectionRect).map((side) => borderSides[side]) }))
    .filter(({ keys }) => keys.length > 0);
}

function isEmphasized(found: ReturnType<typeof concerned>): boolean {
  const isKeyEmphasized = (cell: SelectedCell) => (key: CellStyleKey) =>
    getCellStyleValue(styleOf(cell), key) === EMPHASIZED_BORDER;
  // `every` is true for an empty list, so without the check of the length, "inner" would seem
  // active for a single cell.
  return found.length > 0 && found.every(({ cell, keys }) => keys.every(isKeyEmphasized(cell)));
}

export function activeBorderKinds(context: TableContext): BorderKind[] {
  const cells = selectedCells(context);
  return borderKinds.filter((kind) => isEmphasized(concerned(kind, cells, context)));
}

export function toggleCellBorder(editor: Editor, kind: BorderKind): boolean {
  const context = getTableContext(editor);
  if (!context) return false;
  const found = concerned(kind, selectedCells(context), context);
  // Null clears the borders, but only if all concerned ones are emphasized. A mixed selection is
  // completed first.
  const value = isEmphasized(found) ? null : EMPHASIZED_BORDER;
  return setAttributes(
    editor,
    'canvasCellStyle',
    found.map(({ cell, keys }) => [
      cell,
      keys.reduce((style, key) => setCellStyleValue(style, key, value), styleOf(cell)),
    ]),
  );
}

export type CellAlign = 'left' | 'center' | 'right';

export function commonAlign(cells: readonly SelectedCell[]): CellAlign | null {
  return commonValue(cells, ({ attrs }) => attrs.align);
}

export function cycleCellAlign(editor: Editor): boolean {
  const context = getTableContext(editor);
  if (!context) return false;
  const cells = selectedCells(context);
  const align = commonAlign(cells);
  // Center leads to right, right to left, and anything else, including left or no alignment, to
  // center. All cells get the same value.
  const next = align === 'center' ? 'right' : align === 'right' ? 'left' : 'center';
  return setAttributes(
    editor,
    'align',
    cells.map((cell) => [cell, next]),
  );
}

export function commonBackground(cells: readonly SelectedCell[]): string | null {
  return commonValue(cells, ({ attrs }) => getCellStyleValue(attrs.canvasCellStyle, 'backgroundColor'));
}

/** White removes the background, since the page is white. */
export function setCellBackground(editor: Editor, color: string | null, gesture?: Gesture): boolean {
  const context = getTableContext(editor);
  if (!context) return false;
  // Only the comparison ignores case and surrounding spaces. Another colour is passed on as it
  // came.
  const value = color?.trim().toLowerCase() === '#ffffff' ? null : color;
  return setAttributes(
    editor,
    'canvasCellStyle',
    selectedCells(context).map((cell) => [cell, setCellStyleValue(styleOf(cell), 'backgroundColor', value)]),
    gesture,
  );
}

function styleOf({ node }: SelectedCell): CellStyle | null {
  return node.attrs.canvasCellStyle;
}

function setAttributes(
  editor: Editor,
  name: 'align' | 'canvasCellStyle',
  values: readonly (readonly [cell: SelectedCell, value: unknown])[],
  gesture?: Gesture,
): boolean {
  const change: Command = ({ tr }, dispatch) => {
    for (const [{ node, position }, value] of values) {
      // Styles are objects, so they are compared by their JSON. Skipping equal values keeps a
      // change without effect from adding steps to the transaction.
      const isSame = JSON.stringify(value) === JSON.stringify(node.attrs[name]);
      // Attribute changes don't move anything, so the positions collected beforehand stay right
      // for the later cells.
      if (!isSame) tr.setNodeAttribute(position, name, value);
    }
    dispatch?.(tr);
    return true;
  };
  // Calls that pass the same gesture can share one undo step, as when several colours are tried in
  // one choice.
  return runAsStep(editor, change, gesture);
}
