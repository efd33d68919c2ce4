import { Parser } from 'htmlparser2';

export interface TextTable {
  /** Cell texts by row and column; empty cells may be missing. */
  rows: string[][];
  /** Merged cells. */
  merges: MergedArea[];
}

/** Zero-based; the end is inclusive. */
export interface MergedArea {
  startRow: number;
  startColumn: number;
  endRow: number;
  endColumn: number;
}

const IGNORED = new Set(['title', 'script', 'style', 'xml']);
const LINES = new Set(['br', 'p', 'div', 'tr', 'li', 'h1', 'h2', 'h3', 'h4', 'h5', 'h6', 'table']);
/** The maximum number of rows in a workbook. */
const MOST_ROWS = 1_048_576;
const MOST_COLUMNS = 16_384;
/** The parser takes quadratic time in the depth. */
const MAX_DEPTH = 5000;

/**
 * Converts all tables of a web page to one sheet, with the text between them, like spreadsheet programs do.
 * Nested tables become text of their cell.
 */
export function readHtmlTable(source: string): TextTable {
  const rows: string[][] = [];
  const merges: MergedArea[] = [];
  /** For each column, the number of further rows that a cell above spans. */
  let occupied: number[] = [];
  let column = 0;
  let span = { rows: 1, columns: 1 };
  let text = '';
  let depth = 0;
  let ignoredDepth = 0;
  let tableDepth = 0;

  const parser = new Parser({
    onopentag(name, attributes) {
      if (++depth > MAX_DEPTH) throw new Error('The document is nested too deeply');
      if (ignoredDepth > 0 || IGNORED.has(name)) ignoredDepth++;
      if (ignoredDepth > 0) return;
      if (tableDepth === 0 && LINES.has(name)) endLine();
      else if (LINES.has(name)) text += '\n';
      if (name === 'table' && ++tableDepth === 1) occupied = [];
      const isCell = name === 'td' || name === 'th';
      if (tableDepth === 1 && name === 'tr') openRow();
      if (tableDepth === 1 && isCell) openCell(attributes);
      else if (isCell) text += ' ';
    },
    ontext(data) {
      if (ignoredDepth === 0) text += data.replace(/\s+/g, ' ');
    },
    onclosetag(name) {
      depth--;
      if (ignoredDepth > 0) {
        ignoredDepth--;
        return;
      }
      if (tableDepth === 1 && (name === 'td' || name === 'th')) closeCell();
      if (name === 'table' && tableDepth > 0) {
        tableDepth--;
        if (tableDepth === 0) text = '';
      }
      if (tableDepth === 0 && LINES.has(name)) endLine();
    },
  });
  parser.end(source);
  endLine();
  return { rows, merges };

  function takeText(): string {
    const lines = text.split('\n').map((line) => line.trim());
    text = '';
    return lines.filter(Boolean).join('\n');
  }

  function endLine(): void {
    const line = takeText();
    if (line) rows.push([line]);
  }

  function openRow(): void {
    if (rows.length >= MOST_ROWS) throw new Error('The table is too long');
    rows.push([]);
    occupied = occupied.map((left) => Math.max(0, left - 1));
    column = 0;
  }

  function openCell({ colspan, rowspan }: Record<string, string>): void {
    text = '';
    while (occupied[column]) column++;
    span = {
      rows: clamp(rowspan, MOST_ROWS - rows.length + 1),
      columns: clamp(colspan, MOST_COLUMNS - column),
    };
  }

  function closeCell(): void {
    const row = rows.at(-1);
    const startRow = rows.length - 1;
    if (!row || column >= MOST_COLUMNS) return;
    row[column] = takeText();
    const end = column + span.columns;
    if (span.rows > 1) for (let i = column; i < end; i++) occupied[i] = span.rows;
    if (span.rows > 1 || span.columns > 1) {
      const endRow = startRow + span.rows - 1;
      merges.push({ startRow, startColumn: column, endRow, endColumn: end - 1 });
    }
    column = end;
  }
}

function clamp(written: string | undefined, most: number): number {
  return Math.max(1, Math.min(Math.trunc(Number(written)) || 1, most));
}
