import type { PDFPageProxy } from 'pdfjs-dist/legacy/build/pdf.mjs';
import type { PageStatement, PlacedText, TableHead } from '../page-layout/page-lines.ts';
import { type RuledHead, readRuledTable, type TextsByCell } from '../page-layout/read-ruled-table.ts';
import { cellAt, findRuledTables, type RuledCell, type RuledTable } from '../page-layout/ruled-tables.ts';
import { readRulings } from './pdf-rulings.ts';
import type { MarkedText } from './pdf-structure.ts';
import { type Direction, mainDirection, turn } from './text-direction.ts';

/** The titles of the latest tables with and without ruled cells, which may go on on the next page. */
export interface PageHead extends TableHead {
  ruled?: RuledHead;
}

/** Reads tables with ruled cells by their lines, and the text between them with `readText`. */
export async function readTables(
  page: PDFPageProxy,
  texts: readonly MarkedText[],
  head: PageHead,
  readText: (texts: readonly MarkedText[]) => PageStatement[],
): Promise<PageStatement[]> {
  const direction = mainDirection(texts);
  const filled = texts.filter(({ text }) => text.trim());
  for (const [order, text] of filled.entries()) text.order = order;
  // A page whose drawings are broken still has its texts.
  const rulings = await readRulings(page, direction).catch(() => []);
  const tables = findRuledTables(rulings);
  const found = new Map<PlacedText, PageStatement[]>();
  const inTables = new Set<PlacedText>();
  for (const table of tables) {
    const cells = textsIn(table, filled, direction);
    const read = cells && readRuledTable(table, cells, head.ruled);
    if (!read) continue;
    head.ruled = read.head;
    const own = new Set([...cells.values()].flat());
    const first = filled.find((text) => own.has(text));
    if (first) found.set(first, read.statements);
    for (const text of own) inTables.add(text);
  }
  const statements: PageStatement[] = [];
  const between: MarkedText[] = [];
  for (const text of texts) {
    if (inTables.has(text)) statements.push(...readText(between.splice(0)), ...(found.get(text) ?? []));
    else between.push(text);
  }
  return [...statements, ...readText(between)];
}

/** The texts in each cell. Undefined if a text crosses a line, since it is then no table. */
function textsIn(
  table: RuledTable,
  texts: readonly MarkedText[],
  direction: Direction,
): TextsByCell | undefined {
  const cells = new Map<RuledCell, MarkedText[]>();
  for (const text of texts) {
    const inset = Math.min(text.height, text.width) / 3;
    const [start, end] = [text.x + inset, text.x + text.width - inset].map((x) => {
      const onPage = turn(text.direction, [x, text.y - text.height / 3]);
      return cellAt(table, ...turn(direction, onPage));
    });
    if (start !== end) return undefined;
    if (!start) continue;
    const own = cells.get(start);
    if (own) own.push(text);
    else cells.set(start, [text]);
  }
  return cells;
}
