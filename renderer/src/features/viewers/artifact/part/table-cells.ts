import type { TablePreview } from '../table-preview.ts';
import type { CellArea } from './cell-address.ts';

/** The smallest range around the selected text. A selected row number stands for the whole row. */
export function selectedCellsIn(table: HTMLTableElement | null): CellArea | undefined {
  const { anchorNode, focusNode } = getSelection() ?? {};
  const places = [anchorNode, focusNode].map((node) => {
    const cell = (node instanceof Element ? node : node?.parentElement)?.closest<HTMLTableCellElement>(
      'td, th',
    );
    const row = Number(cell?.closest('tr')?.dataset.row);
    return cell && row && table?.contains(cell) ? { row, column: cell.cellIndex } : undefined;
  });
  const [start, end] = places;
  if (!start || !end) return undefined;
  const isRow = start.column === 0 || end.column === 0;
  const width = table?.rows[0]?.cells.length ?? 1;
  return {
    row_start: Math.min(start.row, end.row),
    row_end: Math.max(start.row, end.row),
    column_start: isRow ? 1 : Math.min(start.column, end.column),
    column_end: isRow ? width - 1 : Math.max(start.column, end.column),
  };
}

export function includesCell(range: CellArea | undefined, row: number, column: number): boolean {
  return (
    range !== undefined &&
    row >= range.row_start &&
    row <= range.row_end &&
    column >= range.column_start &&
    column <= range.column_end
  );
}

/** What the preview shows of the cells. Of a long table it contains only the first and the last rows. */
export function cellValues({ rows, tail, tailStartRow = 0 }: TablePreview, range: CellArea): string[][] {
  const numbered = [
    ...rows.map((cells, i) => ({ cells, number: i + 1 })),
    ...tail.map((cells, i) => ({ cells, number: tailStartRow + i })),
  ];
  return numbered
    .filter(({ number }) => number >= range.row_start && number <= range.row_end)
    .map(({ cells }) => cells.slice(range.column_start - 1, range.column_end));
}
