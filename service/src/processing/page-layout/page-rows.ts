import {
  findLines,
  joinLines,
  type PageLine,
  type PageStatement,
  type PlacedText,
  readLines,
  type TableHead,
} from './page-lines.ts';

/** One of the cells of a row, with the lines that it goes over. */
export interface Cell {
  lines: PageLine[];
  start: number;
  end: number;
}

interface Row {
  cells: Cell[];
  /** As they were found. */
  lines: PageLine[];
}

/** With more lines in each of its cells it is no row of a table, but text in columns. */
const TABLE_LINES = 4;
/** A tall cell can begin so many lines above a low one before it, which stands in the middle of the row. */
const HIGHER = 4;
/** So many of the names in a form have their values beside them. */
const MOST_NAMES = 0.8;

/** What a page says by the places of its texts alone. */
export function readLayout(texts: readonly PlacedText[], head: TableHead): PageStatement[] {
  return readLines(joinNamesAndValues(joinWrappedCells(findLines(texts))), head);
}

/**
 * Puts the cells of a row together that go over several lines. A page has its text cell by cell, so after such a cell
 * it goes on to the right of it and higher up.
 */
function joinWrappedCells(lines: readonly PageLine[]): PageLine[] {
  const rows: Row[] = [];
  for (const line of lines) {
    const row = rows.at(-1);
    if (row && isContinued(row.cells, line)) {
      const cell = row.cells.at(-1) as Cell;
      cell.lines.push(line);
      cell.start = Math.min(cell.start, line.x);
      cell.end = Math.max(cell.end, line.x + line.width);
      row.lines.push(line);
    } else if (row && isBeside(row, line)) {
      row.cells.push(...cellsIn(line));
      row.lines.push(line);
    } else rows.push({ cells: cellsIn(line), lines: [line] });
  }
  return rows.flatMap(({ cells, lines }, i) => {
    const isInTable = [rows[i - 1], rows[i + 1]].some((row) => row && row.cells.length > 1);
    return isWrapped(cells, isInTable ? TABLE_LINES : 1) ? toLine(cells) : lines;
  });
}

function cellsIn(line: PageLine): Cell[] {
  const { parts = [], y, height } = line;
  const cells: Cell[] = [];
  for (const { text, start, end } of parts) {
    const own = { text, x: start, y, width: end - start, height, cells: [text] };
    const cell = cells.at(-1);
    const before = cell?.lines[0];
    if (cell && before && start - cell.end <= height * 1.5) {
      cell.end = end;
      cell.lines = [{ ...before, text: `${before.text} ${text}`, width: end - before.x }];
    } else cells.push({ lines: [own], start, end });
  }
  return cells;
}

/** Whether a line stands close below the last cell, and not below the one before it. */
function isContinued(cells: readonly Cell[], line: PageLine): boolean {
  const [before, cell] = [cells.at(-2), cells.at(-1) as Cell];
  const last = cell.lines.at(-1) as PageLine;
  const lastButOne = cell.lines.at(-2);
  const distance = line.y - last.y;
  const usual = lastButOne ? 1.1 * (last.y - lastButOne.y) : 1.7 * line.height;
  return (
    line.cells.length === 1 &&
    distance > 0 &&
    distance <= usual &&
    Math.abs(line.height - last.height) <= last.height * 0.15 &&
    line.x < cell.end &&
    line.x + line.width > cell.start &&
    line.x > (before?.end ?? Number.NEGATIVE_INFINITY) &&
    // An amount below another is one of the next row, whose other cells are empty.
    !(/^[^\p{L}]+$/u.test(line.text) && cells.length > 1)
  );
}

function isBeside({ cells, lines }: Row, line: PageLine): boolean {
  const [first, last] = [lines[0] as PageLine, lines.at(-1) as PageLine];
  const isRight = line.x > (cells.at(-1) as Cell).end;
  return isRight && line.y < last.y - line.height * 0.3 && line.y > first.y - line.height * HIGHER;
}

function isWrapped(cells: readonly Cell[], mostLines: number): boolean {
  const tops = cells.map(({ lines: [first] }) => (first as PageLine).y - (first as PageLine).height);
  const ends = cells.map(({ lines }) => (lines.at(-1) as PageLine).y);
  const lengths = cells.map(({ lines }) => lines.length);
  return (
    cells.length > 1 &&
    Math.max(...lengths) > 1 &&
    Math.min(...lengths) <= mostLines &&
    Math.max(...tops) < Math.min(...ends)
  );
}

/** A row as one line. */
export function toLine(cells: readonly Cell[]): PageLine {
  const all = cells.flatMap(({ lines }) => lines);
  const parts = cells.map(({ lines, start, end }) => ({ text: joinLines(lines).text, start, end }));
  const [x, y] = [Math.min(...cells.map(({ start }) => start)), Math.min(...all.map((line) => line.y))];
  return {
    text: parts.map(({ text }) => text).join(' '),
    x,
    y,
    width: Math.max(...cells.map(({ end }) => end)) - x,
    height: Math.max(...all.map(({ height }) => height)),
    lastY: Math.max(...all.map((line) => line.y)),
    cells: parts.map(({ text }) => text),
    parts,
  };
}

/** Forms often have all their names first and all values later. Those on one height belong together. */
function joinNamesAndValues(lines: readonly PageLine[]): PageLine[] {
  const lists = blocksOf(lines).filter(isRagged);
  const listed = new Set(lists.flat());
  const levels = Map.groupBy(lines, ({ y }) => Math.round(y));
  const values = new Map<PageLine, PageLine>();
  for (const names of lists) {
    const pairs = names.flatMap((name) => {
      const level = Math.round(name.y);
      const near = [level - 1, level, level + 1].flatMap((y) => levels.get(y) ?? []);
      const beside = near.filter(({ x }) => x > name.x + name.width);
      const [value] = beside;
      return value && beside.length === 1 && listed.has(value) ? [[name, value] as const] : [];
    });
    if (pairs.length >= names.length * MOST_NAMES) for (const [name, value] of pairs) values.set(name, value);
  }
  const joined = new Set(values.values());
  return lines.flatMap((line) => {
    const value = values.get(line);
    if (value) return toLine([line, value].flatMap(cellsIn));
    return joined.has(line) ? [] : line;
  });
}

/** Lines of one cell that stand below each other. */
function blocksOf(lines: readonly PageLine[]): PageLine[][] {
  const blocks: PageLine[][] = [];
  for (const [i, line] of lines.entries()) {
    const before = lines[i - 1];
    const distance = before ? line.y - before.y : 0;
    const isBelow = before?.cells.length === 1 && distance > 0 && distance < 3 * line.height;
    if (line.cells.length > 1) continue;
    if (isBelow && Math.abs(line.x - before.x) < line.height) blocks.at(-1)?.push(line);
    else blocks.push([line]);
  }
  return blocks;
}

/** Lines of a text in columns are about as long as their column is wide. */
function isRagged(lines: readonly PageLine[]): boolean {
  const widest = Math.max(...lines.map(({ width }) => width));
  const short = lines.filter(({ width }) => width < widest * 0.7).length;
  return lines.length > 2 && short >= lines.length / 2;
}
