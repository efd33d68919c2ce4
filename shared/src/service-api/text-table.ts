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
  const lines = text.slice(firstLine.length);
  const delimiter = format === 'tsv' ? '\t' : (named ?? findDelimiter(lines));
  const { data } = Papa.parse<string[]>(lines, { delimiter });
  return { rows: data, merges: [] };
}

/** Where tabs or semicolons make columns, commas belong to numbers and texts, however many there are. */
function findDelimiter(text: string): string {
  const firstRows = { preview: 10, skipEmptyLines: true } as const;
  const makesColumns = (delimiter: string) => {
    const [first, ...others] = Papa.parse<string[]>(text, { ...firstRows, delimiter }).data;
    return first && first.length > 1 && others.every((row) => row.length === first.length);
  };
  return ['\t', ';'].find(makesColumns) ?? Papa.parse(text, firstRows).meta.delimiter;
}
