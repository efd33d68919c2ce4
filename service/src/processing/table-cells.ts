import { isListOfValues, MAX_NAME_LENGTH } from './table-rows.ts';

/** A cell of a marked-up document. */
export interface MarkedCell {
  /** Its text with its line breaks. */
  text: string;
  /** The number of columns and rows that it spans. */
  columns: number;
  rows: number;
  /** Whether it is merged with the one above, which some formats tell instead of the number of rows. */
  isContinued: boolean;
}

/** The most columns of a cell, since a small file could demand any number. */
const MAX_COLUMNS = 50;

/** Puts cells into their columns. Short texts that span several rows are repeated, since they name each of them. */
export function layOutCells(rows: readonly (readonly MarkedCell[])[]): string[][] {
  /** For each column, the latest cell and how many further rows it spans. */
  const reaching: { text: string; rows: number }[] = [];
  return rows.flatMap((cells) => {
    const texts: string[] = [];
    const takeReaching = () => {
      for (let above = reaching[texts.length]; above && above.rows > 0; above = reaching[texts.length]) {
        above.rows--;
        texts.push(above.text);
      }
    };
    for (const { text, columns, rows, isContinued } of cells) {
      takeReaching();
      const above = reaching[texts.length]?.text ?? '';
      const own = isContinued ? above : text;
      const name = oneLine(own).length <= MAX_NAME_LENGTH ? own : '';
      for (let i = 0; i < Math.min(columns || 1, MAX_COLUMNS); i++) {
        reaching[texts.length] = { text: i === 0 ? name : '', rows: rows - 1 };
        texts.push(i === 0 ? own : '');
      }
    }
    takeReaching();
    return splitRow(texts);
  });
}

/** Splits a row whose cells contain lists, such as names and their amounts, into a row for each item. */
function splitRow(cells: readonly string[]): string[][] {
  const filled = cells.filter((text) => text.trim());
  for (const linesOf of [allLinesOf, filledLinesOf]) {
    const lists = filled.map(linesOf);
    const count = lists[0]?.length ?? 0;
    const isList = lists.length > 1 && count > 1 && lists.every(({ length }) => length === count);
    if (isList && lists.some(isListOfValues)) {
      return Array.from({ length: count }, (_, i) =>
        cells.map((text) => (text.trim() ? (linesOf(text)[i] ?? '') : '')),
      );
    }
  }
  return [cells.map(oneLine)];
}

function allLinesOf(text: string): string[] {
  return text.trimEnd().split('\n').map(oneLine);
}

function filledLinesOf(text: string): string[] {
  return allLinesOf(text).filter(Boolean);
}

function oneLine(text: string): string {
  return text.replace(/\s+/g, ' ').trim();
}
