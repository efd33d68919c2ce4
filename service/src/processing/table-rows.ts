import type { Passage } from './types.ts';

export interface RowText extends Pick<Passage, 'text' | 'quotes' | 'isHeading'> {
  /** Where it stands among the rows that were given. */
  index: number;
}

/** Rows as a person would read them out: each value after its column's name. Empty rows are left out. */
export function readOutRows(rows: readonly (readonly string[])[]): RowText[] {
  const titles = rows.findIndex(isTitleRow);
  return rows.flatMap((cells, index) => {
    const quotes = cells.filter(Boolean);
    if (quotes.length === 0) return [];
    const names = titles >= 0 && index > titles ? (rows[titles] ?? []) : [];
    return [{ index, text: readOut(cells, names), quotes, isHeading: index === titles }];
  });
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
