import { looksLikeHeading } from '../paragraphs.ts';
import { findTitleRow, isValue, lastTitleRow, readOut } from '../table-rows.ts';
import { findLines, joinLines, type PageLine, type PageStatement, type PlacedText } from './page-lines.ts';
import { isSamePlace, type RuledCell, type RuledTable } from './ruled-tables.ts';

/** What a column is called, and by which cell. */
interface Title {
  name: string;
  cell: RuledCell;
}

/** The titles of a table, which may go on on the next page without them. */
export interface RuledHead {
  xs: number[];
  titles: (Title | undefined)[];
}

/** What a cell has in one row, which is more than one of the grid where cells hold lists. */
interface Entry {
  cell: RuledCell;
  lines: PageLine[];
  text: string;
  /** As they follow each other on the page: many programs write line by line across all cells. */
  quotes: Quote[];
}

interface Quote {
  text: string;
  order: number;
}

export type TextsByCell = ReadonlyMap<RuledCell, readonly PlacedText[]>;

/** Longer texts are not repeated in each row beside them. */
const MAX_NAME_LENGTH = 60;
/** A list of amounts can have a unit above or below it. */
const MOST_VALUES = 0.7;

/** The rows of a table whose lines show what its cells are. Undefined where they only frame text. */
export function readRuledTable(
  table: RuledTable,
  texts: TextsByCell,
  before?: RuledHead,
): { statements: PageStatement[]; head: RuledHead } | undefined {
  const rows = table.cells.flatMap((cells, row) => splitRow(entriesIn(cells, row, texts)));
  if (rows.filter(({ length }) => length === 1).length > rows.length / 2) return undefined;

  const columnCount = table.xs.length - 1;
  const cells = rows.map((entries) => {
    const texts = Array.from({ length: columnCount }, () => '');
    for (const { cell, text } of entries) texts[cell.column] = text;
    return texts;
  });
  const fonts = rows.map((entries) => entries[0]?.lines[0]?.font);
  const first = findTitleRow(cells, fonts);
  const last = lastTitleRow(cells, first);
  const isContinued =
    first < 0 &&
    before?.xs.length === table.xs.length &&
    before.xs.every((x, i) => isSamePlace(x, table.xs[i]));
  const own = titlesIn(rows.slice(Math.max(first, 0), last + 1), columnCount);
  const titles = isContinued ? before.titles : doFit(own, rows.slice(last + 1)) ? own : [];
  const statements = rows.flatMap((entries, i) => {
    const names = Array.from({ length: columnCount }, () => '');
    for (const { cell } of i > last ? entries : []) {
      const title = titles[cell.column];
      if (title && cell.lastColumn <= title.cell.lastColumn) names[cell.column] = title.name;
    }
    const quotes = entries
      .flatMap((entry) => entry.quotes.map((quote) => ({ ...quote, column: entry.cell.column })))
      .sort((one, other) => one.order - other.order);
    return {
      text: readOut(cells[i] ?? [], names),
      quotes: quotes.map(({ text }) => text),
      columns: quotes.map(({ column }) => column),
      isHeading: (i >= first && i <= last) || isCaption(entries, columnCount),
      boxes: entries.flatMap((entry) => entry.lines),
    };
  });
  return { statements, head: { xs: table.xs, titles } };
}

/** Forms begin with a row of texts, too, but the cells below it stand in other columns. */
function doFit(titles: readonly (Title | undefined)[], rows: readonly (readonly Entry[])[]): boolean {
  const full = rows.filter(({ length }) => length > 1);
  const fitting = full.filter((entries) => {
    // What names the rows often stands below an empty cell.
    const cells = entries.map(({ cell }) => titles[cell.column]?.cell);
    return new Set(cells).size === entries.length;
  });
  return fitting.length >= full.length / 2;
}

/** It names the rows below it. */
function isCaption([entry, ...others]: readonly Entry[], columnCount: number): boolean {
  if (!entry || others.length > 0) return false;
  const { column, lastColumn } = entry.cell;
  return lastColumn - column + 1 > columnCount / 2 && looksLikeHeading(entry.text);
}

/** Cells that go over several rows name these, so that each row has its own. */
function entriesIn(cells: readonly RuledCell[], row: number, texts: TextsByCell): Entry[] {
  return [...new Set(cells)].flatMap((cell) => {
    const own = texts.get(cell) ?? [];
    const entry = toEntry(cell, findLines(own));
    const { text } = entry;
    if (!text || (cell.row < row && text.length > MAX_NAME_LENGTH)) return [];
    const [first, last] = [own[0]?.order ?? 0, own.at(-1)?.order ?? 0];
    return last - first === own.length - 1 ? { ...entry, quotes: [{ text, order: first }] } : entry;
  });
}

function toEntry(cell: RuledCell, lines: PageLine[]): Entry {
  const quotes = lines.map(({ text, order = 0 }) => ({ text, order }));
  return { cell, lines, text: joinLines(lines).text, quotes };
}

/** Some writers put a list of names into one cell, and one of amounts into the next. Each amount has a row of its own. */
function splitRow(entries: readonly Entry[]): Entry[][] {
  if (entries.length === 0) return [];
  const lists = entries.filter(({ lines }) => {
    const values = lines.filter(({ text }) => isValue(text));
    return values.length > 1 && values.length >= lines.length * MOST_VALUES;
  });
  const longest = Math.max(...lists.map(({ lines }) => lines.length));
  const levels = lists.find(({ lines }) => lines.length === longest)?.lines.map(({ y }) => y);
  if (!levels || entries.length < 2) return [[...entries]];
  return levels.flatMap((top, i) => {
    const [start, end] = [
      i === 0 ? Number.NEGATIVE_INFINITY : top,
      levels[i + 1] ?? Number.POSITIVE_INFINITY,
    ];
    const parts = entries.flatMap(({ cell, lines }) => {
      const own = lines.filter(({ y, height }) => y + height / 2 > start && y + height / 2 <= end);
      return own.length > 0 ? toEntry(cell, own) : [];
    });
    return parts.length > 0 ? [parts] : [];
  });
}

function titlesIn(rows: readonly (readonly Entry[])[], columnCount: number): (Title | undefined)[] {
  return Array.from({ length: columnCount }, (_, column) => {
    const above = rows.flatMap(
      (entries) => entries.find(({ cell }) => cell.column <= column && cell.lastColumn >= column) ?? [],
    );
    const cell = above.at(-1)?.cell;
    return cell && { name: [...new Set(above.map(({ text }) => text))].join(' '), cell };
  });
}
