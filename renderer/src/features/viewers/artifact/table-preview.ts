import { rendererApiClient } from '#renderer/shared/account/api-client.ts';

/** The beginning of a table and, of a long one, its end. Rows count from 1, the header being the first. */
export interface TablePreview {
  rows: string[][];
  tail: string[][];
  tailStartRow?: number;
  rowsTotal?: number;
  columnsTotal?: number;
  rowsTruncated: boolean;
  columnsTruncated: boolean;
}

export async function loadTablePreview(path: string, signal: AbortSignal): Promise<TablePreview> {
  const table = normalizeTable(await rendererApiClient.get<Record<string, unknown>>(path, { signal }));
  if (table.rows.length === 0) throw new Error('empty table preview');
  return table;
}

/** Takes from a file what can be shown, whatever wrote it. */
function normalizeTable(file: Record<string, unknown>): TablePreview {
  const rows = rowsIn(file.rows);
  const rowsTotal = numberIn(file.rows_total);
  return {
    rows,
    tail: rowsIn(file.tail),
    tailStartRow: numberIn(file.tail_start_row),
    rowsTotal,
    columnsTotal: numberIn(file.columns_total),
    rowsTruncated: file.rows_truncated === true || (rowsTotal !== undefined && rowsTotal > rows.length),
    columnsTruncated: file.columns_truncated === true,
  };
}

function rowsIn(value: unknown): string[][] {
  if (!Array.isArray(value)) return [];
  return value.filter(Array.isArray).map((row) => row.map((cell) => String(cell ?? '')));
}

function numberIn(value: unknown): number | undefined {
  return typeof value === 'number' && Number.isFinite(value) ? value : undefined;
}
