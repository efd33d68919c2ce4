import Papa from 'papaparse';
import { decodeText } from './decode-text.ts';
import { readHtmlTable, type TextTable } from './html-table.ts';

export type TextFormat = 'csv' | 'tsv';

/** Signatures of workbooks: ZIP archive, compound file and raw BIFF stream. */
const WORKBOOK_SIGNATURES = ['PK\x03\x04', '\xd0\xcf\x11\xe0', '\t\0', '\t\x02', '\t\x04', '\t\x08'];

/**
 * Reads tables saved as text: delimited values, or HTML that some programs save as .xls. Undefined for real
 * workbooks. Client and service share it, because citations refer to its rows and columns.
 */
export function readTextTable(bytes: Uint8Array, format?: TextFormat): TextTable | undefined {
  const signature = String.fromCharCode(...bytes.subarray(0, 4));
  if (WORKBOOK_SIGNATURES.some((beginning) => signature.startsWith(beginning))) return undefined;
  const text = decodeText(bytes).replace(/^\ufeff/, '');
  if (!format && /^\s*</.test(text)) {
    const isWorkbook = /<(\w+:)?Workbook\s/.test(text.slice(0, 4000));
    return isWorkbook ? undefined : readHtmlTable(text);
  }
  // Excel's `sep=` line defines the delimiter.
  const [firstLine = '', named] = /^"?sep=(.)"?\r?\n/i.exec(text) ?? [];
  // Without a delimiter it is detected.
  const delimiter = format === 'tsv' ? '\t' : (named ?? '');
  const { data } = Papa.parse<string[]>(text.slice(firstLine.length), { delimiter });
  return { rows: data, merges: [] };
}
