import { isValue } from './table-rows.ts';

/** A cell as a document marks it up. */
export interface MarkedCell {
  /** Its text with its line breaks. */
  text: string;
  /** How many columns and rows it takes. */
  columns: number;
  rows: number;
  /** Whether it belongs to the one above, as some formats say instead. */
  isContinued: boolean;
}

/** Longer texts are not repeated in each row beside them. */
const MAX_NAME_LENGTH = 60;
/** A list of amounts can have a unit above or below it. */
const MOST_VALUES = 0.7;
/** No table has cells that are wider, but a small file can ask for any number. */
const MAX_COLUMNS = 50;

/** Each row with all its cells in their columns. What names several rows stands in each of them. */
export function layOutCells(rows: readonly (readonly MarkedCell[])[]): string[][] {
  /** What reaches down from earlier rows, by its column. */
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

/** Some writers put a list of names into one cell, and one of amounts into the next. Each amount has a row of its own. */
function splitRow(cells: readonly string[]): string[][] {
  const filled = cells.filter((text) => text.trim());
  for (const linesOf of [allLinesOf, filledLinesOf]) {
    const lists = filled.map(linesOf);
    const count = lists[0]?.length ?? 0;
    const isList = lists.length > 1 && count > 1 && lists.every(({ length }) => length === count);
    const hasValues = lists.some((lines) => lines.filter(isValue).length >= count * MOST_VALUES);
    if (isList && hasValues) {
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
