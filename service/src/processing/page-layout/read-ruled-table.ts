import { looksLikeHeading } from '../paragraphs.ts';
import { findTitleRow, isListOfValues, lastTitleRow, MAX_NAME_LENGTH, readOut } from '../table-rows.ts';
import { findLines, joinLines, type PageLine, type PageStatement, type PlacedText } from './page-lines.ts';
import { isSamePlace, type RuledCell, type RuledTable } from './ruled-tables.ts';

/** The title of a column, and the cell it is from. */
interface Title {
  name: string;
  cell: RuledCell;
}

/** The titles of a table, in case it goes on on the next page. */
export interface RuledHead {
  xs: number[];
  titles: (Title | undefined)[];
}

/** The part of a cell that belongs to one row. A cell with a list belongs to several. */
interface Entry {
  cell: RuledCell;
  lines: PageLine[];
  text: string;
  /** The text in the order of the page, since many programs write the cells of a row line by line. */
  quotes: Quote[];
  /** Whether it is one item of a list in the cell. */
  isPart?: boolean;
}

interface Quote {
  text: string;
  order: number;
}

export type TextsByCell = ReadonlyMap<RuledCell, readonly PlacedText[]>;

/** Reads the rows of a table with ruled cells. Undefined if the lines only frame a text. */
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
      isScattered: entries.some(({ isPart }) => isPart),
      boxes: entries.flatMap((entry) => entry.lines),
    };
  });
  return { statements, head: { xs: table.xs, titles } };
}

/** Whether the titles fit the columns below them. In a form, the first row has no titles but other columns. */
function doFit(titles: readonly (Title | undefined)[], rows: readonly (readonly Entry[])[]): boolean {
  const full = rows.filter(({ length }) => length > 1);
  const fitting = full.filter((entries) => {
    // The first column often has no title.
    const cells = entries.map(({ cell }) => titles[cell.column]?.cell);
    return new Set(cells).size === entries.length;
  });
  return fitting.length >= full.length / 2;
}

/** Whether the row is a title for the rows below it. */
function isCaption([entry, ...others]: readonly Entry[], columnCount: number): boolean {
  if (!entry || others.length > 0) return false;
  const { column, lastColumn } = entry.cell;
  return lastColumn - column + 1 > columnCount / 2 && looksLikeHeading(entry.text);
}

/** The cells of a row. Short texts of cells that span several rows are repeated, since they name each of them. */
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

/** Splits a row whose cells contain lists, such as names and their amounts, into a row for each item. */
function splitRow(entries: readonly Entry[]): Entry[][] {
  if (entries.length === 0) return [];
  const lists = entries.filter(({ lines }) => isListOfValues(lines.map(({ text }) => text)));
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
      return own.length > 0 ? { ...toEntry(cell, own), isPart: true } : [];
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
