import { PLACE } from '../../../../answers/tables/query-tables.ts';
import type { FoundTable, TableRows } from '../../../../answers/types.ts';
import { asMaterial } from '../../prompt/material.ts';
import type { ShownPassages } from '../../prompt/shown-passages.ts';

const MAX_CELL = 1000;
/** Of the rows that only show what a table is like. */
const MAX_SAMPLE = 300;

export function writeTable(
  { name, title, pageNumber, columns, rowCount, rows }: FoundTable,
  filename: string,
): string {
  const named = columns.map(({ name: column, unit, isNumeric }) => {
    const kind = isNumeric ? ` (number${unit && ` in ${unit}`})` : '';
    return `"${column}"${kind}`;
  });
  const sample = rows.map((cells) => cells.join(' | ').slice(0, MAX_SAMPLE));
  if (rowCount > rows.length) sample.splice(-1, 0, '…');
  const text = [`under "${title}"`, `columns: ${named.join(', ')}`, ...sample].join('\n');
  return `${name}, ${rowCount} rows:\n${asMaterial(`${filename}, page ${pageNumber}`, text)}`;
}

/** The rows with the ids of the passages to cite them by; without any it is the table that can be cited. */
export function writeRows(
  { columns, rows, hasMore, citations, misleading }: TableRows,
  nameOf: (documentId?: number) => string,
  passages: ShownPassages,
): string {
  const place = columns.indexOf(PLACE);
  const lines = rows.map((row) => row.map((cell) => `${cell ?? ''}`.slice(0, MAX_CELL)));
  const said = lines.map((cells) => cells.join(' | ')).join('\n');
  const ids = new Map(
    Object.entries(citations).map(([ref, { text, citation }]) => {
      const filename = nameOf(citation.document_id);
      return [ref, `[${passages.add({ ...citation, filename }, place < 0 ? `${text}\n${said}` : text)}]`];
    }),
  );
  const shown = lines.map((cells) =>
    cells.map((cell, column) => (column === place ? (ids.get(cell) ?? cell) : cell)).join(' | '),
  );
  const remarks = Object.entries(misleading).map(
    ([column, texts]) =>
      `Not all of "${column}" are numbers: ${texts.map((text) => `"${text}"`).join(', ')}.`,
  );
  if (rows.length === 0) remarks.push('No rows.');
  if (hasMore) remarks.push('There are more rows.');
  if (place < 0) remarks.push(`From ${[...ids.values()].join(', ')}.`);
  return asMaterial('tables', [columns.join(' | '), ...shown, ...remarks].join('\n'));
}
