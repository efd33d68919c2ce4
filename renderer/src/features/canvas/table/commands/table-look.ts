import type { Node } from '@tiptap/pm/model';
import type { Transaction } from '@tiptap/pm/state';
import { TableMap } from '@tiptap/pm/tables';
import { type TableFlag, tableFlagValue } from '../../model/table-nodes.ts';
import { cellBeginningAt } from './table-context.ts';

const headerFlags: readonly TableFlag[] = [
  'canvasHeaderAlign',
  'canvasHeaderBackground',
  'canvasHeaderBorderBottom',
];
const firstColumnFlags: readonly TableFlag[] = [
  'canvasFirstColumnBackground',
  'canvasFirstColumnBorderRight',
];

type Look = (row: number, column: number) => Record<string, string | null>;

/**
 * The style of the header row and of the first column, if all their cells have it. It belongs to the position in the
 * table, not to the cells.
 */
export function tableLook(table: Node): Look {
  const map = TableMap.get(table);
  const isSet = (flag: TableFlag, right: number, bottom: number) =>
    map
      .cellsInRect({ left: 0, top: 0, right, bottom })
      .every((offset) => table.nodeAt(offset)?.attrs[flag] === tableFlagValue(flag));
  const header = headerFlags.filter((flag) => isSet(flag, map.width, 1));
  const firstColumn = firstColumnFlags.filter((flag) => isSet(flag, 1, map.height));
  return (row, column) => {
    const here = [...(row === 0 ? header : []), ...(column === 0 ? firstColumn : [])];
    return Object.fromEntries(
      [...headerFlags, ...firstColumnFlags].map((flag) => [
        flag,
        here.includes(flag) ? tableFlagValue(flag) : null,
      ]),
    );
  };
}

/** Applies the style to new cells in the first row and column as well. */
export function keepLook(transaction: Transaction, tablePos: number, look: Look): void {
  const table = transaction.doc.nodeAt(tablePos);
  if (!table) return;
  const map = TableMap.get(table);
  const places = [
    ...Array.from({ length: map.width }, (_, column) => [0, column] as const),
    ...Array.from({ length: map.height }, (_, row) => [row, 0] as const),
  ];
  for (const [row, column] of places) {
    const offset = cellBeginningAt(map, row, column);
    if (offset === null) continue;
    for (const [flag, value] of Object.entries(look(row, column))) {
      if (value && table.nodeAt(offset)?.attrs[flag] !== value) {
        transaction.setNodeAttribute(tablePos + 1 + offset, flag, value);
      }
    }
  }
}
