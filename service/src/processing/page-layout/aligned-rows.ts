/** Where a stretch of text stands in its line. */
export interface TextPart {
  text: string;
  start: number;
  end: number;
}

interface Line {
  y: number;
  height: number;
  lastY?: number;
  parts?: readonly TextPart[];
}

type Column = Pick<TextPart, 'start' | 'end'>;

/**
 * The rows of the table that begins with a line: each cell in its column, also beside empty ones. A page says nothing
 * of columns, so they are where the texts of all lines stand below each other.
 */
export function alignedRows(lines: readonly Line[], first: number): string[][] {
  let columns: readonly Column[] = lines[first]?.parts ?? [];
  let end = first + 1;
  for (let i = end; i < lines.length && isNear(lines[i - 1], lines[i]); i++) {
    const { parts = [] } = lines[i] ?? {};
    const wider = alignColumns(columns, parts);
    if (!wider) break;
    columns = wider;
    // A text below the first column can be what follows the table, unless further rows come.
    if (parts.length > 1 || columnOf(columns, parts[0]) > 0) end = i + 1;
  }
  return lines.slice(first, end).map(({ parts = [] }) => {
    const cells = columns.map(() => '');
    for (const part of parts) cells[columnOf(columns, part)] = part.text;
    return cells;
  });
}

/** The columns with room for another line; nothing when it does not stand in them. */
function alignColumns(columns: readonly Column[], parts: readonly Column[]): Column[] | undefined {
  const [more, fewer] = parts.length > columns.length ? [parts, columns] : [columns, parts];
  const wider = more.map(({ start, end }) => ({ start, end }));
  const taken = new Set<Column>();
  for (const [i, part] of fewer.entries()) {
    // A short title on the left and a number on the right of one column do not meet.
    const own = more.length === fewer.length ? wider[i] : wider[columnOf(more, part)];
    if (!own || taken.has(own)) return undefined;
    taken.add(own);
    own.start = Math.min(own.start, part.start);
    own.end = Math.max(own.end, part.end);
  }
  return wider.every(({ start }, i) => start > (wider[i - 1]?.end ?? -Infinity)) ? wider : undefined;
}

/** The column that a text stands in: below the others of it, or else between its neighbours and nearest to it. */
function columnOf(columns: readonly Column[], part?: Column): number {
  if (!part) return -1;
  const below = columns.findIndex(({ start, end }) => part.start < end && start < part.end);
  if (below >= 0) return below;
  const next = columns.findIndex(({ start }) => start >= part.end);
  if (next < 0) return columns.length - 1;
  const toNext = (columns[next]?.start ?? 0) - part.end;
  return part.start - (columns[next - 1]?.end ?? Number.NEGATIVE_INFINITY) < toNext ? next - 1 : next;
}

function isNear(line?: Line, next?: Line): boolean {
  const distance = (next?.y ?? 0) - (line?.lastY ?? line?.y ?? 0);
  return distance > 0 && distance < 3 * (line?.height ?? 0);
}
