import type { Passage } from './types.ts';

/** Of a longer table only the beginning is read. */
export const MAX_ROWS = 100_000;

export interface RowText extends Pick<Passage, 'text' | 'quotes' | 'columns' | 'isHeading'> {
  /** Where it stands among the rows that were given. */
  index: number;
}

/** Rows as a person would read them out: each value after its column's name. Empty rows are left out. */
export function readOutRows(rows: readonly (readonly string[])[]): RowText[] {
  const titles = rows.findIndex(isTitleRow);
  return rows.flatMap((cells, index) => {
    const columns = cells.flatMap((cell, column) => (cell ? column : []));
    if (columns.length === 0) return [];
    const hasGaps = columns.length <= (columns.at(-1) ?? 0);
    const names = titles >= 0 && index > titles ? (rows[titles] ?? []) : [];
    return {
      index,
      text: readOut(cells, names),
      quotes: cells.filter(Boolean),
      ...(hasGaps && { columns }),
      isHeading: index === titles,
    };
  });
}

/** The row that a passage was read from, with its empty cells; nothing when it comes from no table. */
export function cellsOf({ quotes, columns }: Pick<Passage, 'quotes' | 'columns'>): string[] | undefined {
  if (!quotes) return undefined;
  const cells: string[] = [];
  for (const [i, quote] of quotes.entries()) cells[columns?.[i] ?? i] = quote;
  return Array.from(cells, (cell) => cell ?? '');
}

function isTitleRow(cells: readonly string[]): boolean {
  const filled = cells.filter(Boolean);
  return filled.length > 1 && !filled.some((cell) => /^[^\p{L}\d]*\d[\d.,%]*\s*\p{L}?$/u.test(cell));
}

function readOut(cells: readonly string[], names: readonly string[]): string {
  const filled = cells.flatMap((cell, i) => (cell ? [{ cell, name: names[i] }] : []));
  // Two columns are a name and its value already.
  if (cells.length === 2) return filled.map(({ cell }) => cell).join(': ');
  return filled.map(({ cell, name }) => (name ? `${name}: ${cell}` : cell)).join(', ');
}
