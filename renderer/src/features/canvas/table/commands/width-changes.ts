import {
  COLUMN_WIDTH_TOTAL,
  type ColumnWidths,
  MIN_COLUMN_WIDTH_PX,
  normalizeColumnWidths,
} from '../../model/column-widths.ts';

export function hasRoomForColumn(tableWidthPx: number, columnCount: number): boolean {
  return columnCount > 0 && columnCount < Math.floor(tableWidthPx / MIN_COLUMN_WIDTH_PX);
}

/** Gives the new column an equal share. The others shrink in proportion. */
export function insertColumnWidth(widths: ColumnWidths, index: number): number[] {
  const share = Math.round(COLUMN_WIDTH_TOTAL / (widths.length + 1));
  const others = widths.map((width) =>
    Math.max(1, Math.round((width / COLUMN_WIDTH_TOTAL) * (COLUMN_WIDTH_TOTAL - share))),
  );
  return normalizeColumnWidths(others.toSpliced(index, 0, share));
}

/** Returns null if a single column is left, which needs no width. */
export function removeColumnWidth(widths: ColumnWidths, index: number, count = 1): number[] | null {
  const left = widths.toSpliced(index, count);
  return left.length > 1 ? normalizeColumnWidths(left) : null;
}

/** The smallest share that a column can be resized to. */
export function minColumnShare(tableWidthPx: number, columnCount: number): number {
  const width = Math.min(MIN_COLUMN_WIDTH_PX, tableWidthPx / columnCount);
  return Math.max(1, Math.round((width / tableWidthPx) * COLUMN_WIDTH_TOTAL));
}

interface ColumnPairResize {
  widths: ColumnWidths;
  leftIndex: number;
  deltaPx: number;
  tableWidth: number;
}

/** Moves the boundary to the right of a column. All other boundaries stay where they are. */
export function resizeColumnPair({ widths, leftIndex, deltaPx, tableWidth }: ColumnPairResize): number[] {
  const [left, right] = [widths[leftIndex], widths[leftIndex + 1]];
  if (!left || !right || tableWidth <= 0) return [...widths];
  const min = minColumnShare(tableWidth, widths.length);
  const delta = Math.round((deltaPx / tableWidth) * COLUMN_WIDTH_TOTAL);
  const resized = Math.max(min, Math.min(left + delta, left + right - min));
  return normalizeColumnWidths(widths.toSpliced(leftIndex, 2, resized, left + right - resized));
}
