/** A horizontal or vertical line on a page, in the coordinates of its text. */
export interface Ruling {
  isAcross: boolean;
  /** The y coordinate of a horizontal line, or the x coordinate of a vertical one. */
  at: number;
  from: number;
  to: number;
}

/** A cell, which may span several rows and columns of the grid. */
export interface RuledCell {
  row: number;
  column: number;
  lastRow: number;
  lastColumn: number;
}

/** A table as its lines divide it. */
export interface RuledTable {
  /** The positions of all lines of the grid, including the outer ones. */
  ys: number[];
  xs: number[];
  cells: RuledCell[][];
}

/** The largest gap between lines that are meant to meet. */
const TOLERANCE = 3;
/** Pages with more lines are drawings. */
const MAX_RULINGS = 10_000;

export function findRuledTables(rulings: readonly Ruling[]): RuledTable[] {
  if (rulings.length > MAX_RULINGS) return [];
  const lines = [true, false].flatMap((isAcross) =>
    joinRulings(rulings.filter((ruling) => ruling.isAcross === isAcross)),
  );
  return groupsOf(lines).flatMap((group) => {
    const across = group.filter(({ isAcross }) => isAcross);
    const down = group.filter(({ isAcross }) => !isAcross);
    const ys = placesOf(across, down);
    const xs = placesOf(down, across);
    return ys.length > 2 && xs.length > 2 ? { ys, xs, cells: cellsIn(ys, xs, across, down) } : [];
  });
}

export function isSamePlace(one: number, other = Number.NaN): boolean {
  return Math.abs(one - other) <= TOLERANCE;
}

/** The cell that contains a point. */
export function cellAt({ ys, xs, cells }: RuledTable, x: number, y: number): RuledCell | undefined {
  return cells[ys.findLastIndex((top) => top <= y)]?.[xs.findLastIndex((left) => left <= x)];
}

/** Joins lines that were drawn in pieces, or twice for neighbouring cells. */
function joinRulings(rulings: readonly Ruling[]): Ruling[] {
  const joined: Ruling[] = [];
  for (const ruling of rulings.toSorted((a, b) => a.at - b.at || a.from - b.from)) {
    let i = joined.length - 1;
    while (i >= 0 && isLevel(joined[i], ruling) && !doOverlap(joined[i], ruling)) i--;
    const known = joined[i];
    if (known && isLevel(known, ruling)) {
      known.from = Math.min(known.from, ruling.from);
      known.to = Math.max(known.to, ruling.to);
    } else joined.push({ ...ruling });
  }
  return joined.filter(({ from, to }) => to - from > 2 * TOLERANCE);
}

function isLevel(known: Ruling | undefined, { at }: Ruling): boolean {
  return at - (known?.at ?? 0) < TOLERANCE / 2;
}

function doOverlap(known: Ruling | undefined, { from, to }: Ruling): boolean {
  return !!known && from <= known.to + TOLERANCE && to >= known.from - TOLERANCE;
}

/** Groups lines that are connected. */
function groupsOf(lines: readonly Ruling[]): Ruling[][] {
  const left = new Set(lines);
  const groups: Ruling[][] = [];
  for (const first of left) {
    left.delete(first);
    const group = [first];
    for (const line of group) {
      for (const other of left) {
        if (!doMeet(line, other)) continue;
        left.delete(other);
        group.push(other);
      }
    }
    groups.push(group);
  }
  return groups;
}

function doMeet(one: Ruling, other: Ruling): boolean {
  return one.isAcross !== other.isAcross && isWithin(one.at, other) && isWithin(other.at, one);
}

function isWithin(place: number, { from, to }: Ruling): boolean {
  return place > from - TOLERANCE && place < to + TOLERANCE;
}

/** The positions of the lines, and the ends of those that cross them, since many tables have no outer lines. */
function placesOf(lines: readonly Ruling[], crossing: readonly Ruling[]): number[] {
  const ends = [
    Math.min(...crossing.map(({ from }) => from)),
    Math.max(...crossing.map(({ to }) => to)),
  ].filter(Number.isFinite);
  const places: number[] = [];
  for (const place of [...lines.map(({ at }) => at), ...ends].sort((a, b) => a - b)) {
    if (place - (places.at(-1) ?? Number.NEGATIVE_INFINITY) > TOLERANCE) places.push(place);
  }
  return places;
}

function cellsIn(ys: number[], xs: number[], across: Ruling[], down: Ruling[]): RuledCell[][] {
  const isDrawn = (lines: readonly Ruling[], at: number, [start = 0, end = 0]: readonly number[]) =>
    lines.some((line) => isSamePlace(line.at, at) && isWithin((start + end) / 2, line));
  const cells: RuledCell[][] = [];
  for (let row = 0; row < ys.length - 1; row++) {
    const own: RuledCell[] = [];
    cells.push(own);
    for (let column = 0; column < xs.length - 1; column++) {
      const left = own[column - 1];
      const above = cells[row - 1]?.[column];
      const isOpen = {
        left: left && !isDrawn(down, xs[column] ?? 0, ys.slice(row, row + 2)),
        above: above && !isDrawn(across, ys[row] ?? 0, xs.slice(column, column + 2)),
      };
      const cell = (isOpen.left && left) ||
        (isOpen.above && above) || { row, column, lastRow: row, lastColumn: column };
      cell.lastRow = Math.max(cell.lastRow, row);
      cell.lastColumn = Math.max(cell.lastColumn, column);
      own.push(cell);
    }
  }
  return cells;
}
