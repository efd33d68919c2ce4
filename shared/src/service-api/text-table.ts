import Papa from 'papaparse';
import { decodeText } from './decode-text.ts';
import { readHtmlTable, type TextTable } from './html-table.ts';

export type TextFormat = 'csv' | 'tsv';

/** How files begin that hold a workbook: zipped, as a compound file, or as a plain stream of records. */
const WORKBOOK_SIGNATURES = ['PK\x03\x04', '\xd0\xcf\x11\xe0', '\t\0', '\t\x02', '\t\x04', '\t\x08'];

/**
 * Reads a table that is saved as text: separated fields, or the web page that many programs save under the name of a
 * workbook. Both sides read such files with it, since citations name their rows and columns. Answers nothing for a
 * real workbook.
 */
export function readTextTable(bytes: Uint8Array, format?: TextFormat): TextTable | undefined {
  const signature = String.fromCharCode(...bytes.subarray(0, 4));
  if (WORKBOOK_SIGNATURES.some((beginning) => signature.startsWith(beginning))) return undefined;
  const text = decodeText(bytes).replace(/^\ufeff/, '');
  if (!format && /^\s*</.test(text)) {
    const isWorkbook = /<(\w+:)?Workbook\s/.test(text.slice(0, 4000));
    return isWorkbook ? undefined : readHtmlTable(text);
  }
  // Some programs say in the first line what separates the fields.
  const [firstLine = '', named] = /^"?sep=(.)"?\r?\n/i.exec(text) ?? [];
  // Without a delimiter it finds out which one the file has.
  const delimiter = format === 'tsv' ? '\t' : (named ?? '');
  const { data } = Papa.parse<string[]>(text.slice(firstLine.length), { delimiter });
  return { rows: data, merges: [] };
}
