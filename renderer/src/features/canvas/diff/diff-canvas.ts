/*
 * Turns two HTML versions into a list of rows that describe their differences. Both versions are
 * read into blocks and tables, which are aligned by id or content; the resulting steps are then
 * turned into rows. Deletions and insertions between two matches are paired in order and shown as
 * replacements where their types allow it. Reading and aligning share one `TimeSlices`, and
 * finished comparisons are kept for the most recently requested pairs.
 */
import { TimeSlices } from '#shared/async/time-slices.ts';
import { type AlignmentStep, alignStepwise } from './common-subsequence.ts';
import {
  type CanvasDiffItem,
  type DiffBlock,
  type DiffTable,
  type DiffTag,
  extractDiffItems,
} from './diff-items.ts';
import {
  type DiffKind,
  type DiffTableRow,
  diffTableByPosition,
  diffTableByStructure,
} from './diff-tables.ts';
import { type DiffTextPart, diffText } from './diff-text.ts';

export interface DiffBlockRow {
  type: 'block';
  id: string;
  kind: DiffKind;
  tagName: DiffTag;
  /** The numbers that an item has in numbered lists. */
  beforeNumber: number | null;
  afterNumber: number | null;
  beforeText: string | null;
  afterText: string | null;
  /** The changes within the text. Null if there are none or too many. */
  textParts: DiffTextPart[] | null;
}

export type CanvasDiffRow = DiffBlockRow | DiffTableRow;

const KEPT_RESULTS = 4;
/**
 * Holds promises rather than rows, so that requests for a pair that is still being compared share
 * the same work.
 */
const results = new Map<string, Promise<CanvasDiffRow[]>>();

/**
 * Compares two versions, and returns the rows that show the changes. Long texts are compared in several slices of time,
 * so that the page stays responsive.
 */
export function diffCanvasHtml(beforeHtml: string, afterHtml: string): Promise<CanvasDiffRow[]> {
  // JSON keeps the border between the two texts: "a" with "bc" and "ab" with "c" would be the same
  // key if they were simply joined.
  const pair = JSON.stringify([beforeHtml, afterHtml]);
  const result = results.get(pair) ?? compare(beforeHtml, afterHtml);
  // Moved to the end, since the results at the beginning are dropped first.
  results.delete(pair);
  results.set(pair, result);
  // A failed comparison isn't kept, so the next request tries again. The caller still gets the
  // rejection, since the original promise is returned.
  result.catch(() => results.delete(pair));
  // A map keeps the order of insertion. With five keys, the slice has just the first one, which
  // was requested longest ago.
  for (const key of [...results.keys()].slice(0, -KEPT_RESULTS)) results.delete(key);
  return result;
}

async function compare(beforeHtml: string, afterHtml: string): Promise<CanvasDiffRow[]> {
  const slices = new TimeSlices();
  const before = await extractDiffItems(beforeHtml, slices);
  const after = await extractDiffItems(afterHtml, slices);
  return buildDiffRows(before, after, await alignDiffItems(before, after, slices));
}

/** Items match if they have the same id or the same text. */
async function alignDiffItems(
  before: readonly CanvasDiffItem[],
  after: readonly CanvasDiffItem[],
  slices: TimeSlices,
): Promise<AlignmentStep[]> {
  // Contents and ids are replaced by numbers, because the alignment may compare nearly every pair
  // of items, and long texts would make that slow. The prefixes of the keys keep tables, blocks
  // and ids apart.
  const numbers = new Map<string, number>();
  const numberOf = (key: string) => {
    const known = numbers.get(key) ?? numbers.size + 1;
    numbers.set(key, known);
    return known;
  };
  const contentOf = (item: CanvasDiffItem) =>
    numberOf(item.type === 'table' ? `table:${JSON.stringify(item.rows)}` : `block:${item.text}`);
  /** 0 if the item has no id. */
  const idOf = ({ type, nid }: CanvasDiffItem) => (nid ? numberOf(`${type} id:${nid}`) : 0);
  const [contents, ids] = [Int32Array.from(before, contentOf), Int32Array.from(before, idOf)];
  const [otherContents, otherIds] = [Int32Array.from(after, contentOf), Int32Array.from(after, idOf)];
  const work = alignStepwise(
    before.length,
    after.length,
    (i, j) => contents[i] === otherContents[j] || (ids[i] !== 0 && ids[i] === otherIds[j]),
  );
  for (;;) {
    const { done, value } = work.next();
    if (done) return value;
    if (slices.isOver) await slices.next();
  }
}

function buildDiffRows(
  before: readonly CanvasDiffItem[],
  after: readonly CanvasDiffItem[],
  steps: readonly AlignmentStep[],
): CanvasDiffRow[] {
  const rows: CanvasDiffRow[] = [];
  let deleted: CanvasDiffItem[] = [];
  let inserted: CanvasDiffItem[] = [];
  // Pairs the collected items by position and adds the rest unpaired. If A and B were deleted and
  // C was inserted, C replaces A, and B is shown as deleted.
  const flush = () => {
    const pairs = Math.min(deleted.length, inserted.length);
    for (let k = 0; k < pairs; k += 1) {
      rows.push(...rowsOfPair('replace', deleted[k] as CanvasDiffItem, inserted[k] as CanvasDiffItem, k));
    }
    for (const [k, item] of deleted.entries()) if (k >= pairs) rows.push(wholeItemRow('delete', item, k));
    for (const [k, item] of inserted.entries()) if (k >= pairs) rows.push(wholeItemRow('insert', item, k));
    deleted = [];
    inserted = [];
  };
  let [i, j] = [0, 0];
  for (const step of steps) {
    if (step === 'equal') {
      flush();
      rows.push(...rowsOfPair('match', before[i] as CanvasDiffItem, after[j] as CanvasDiffItem, 0));
    }
    if (step === 'delete') deleted.push(before[i] as CanvasDiffItem);
    if (step === 'insert') inserted.push(after[j] as CanvasDiffItem);
    // A match advances both indices, a deletion only the first and an insertion only the second.
    if (step !== 'insert') i += 1;
    if (step !== 'delete') j += 1;
  }
  // Changes after the last match have no further match that would flush them.
  flush();
  return rows;
}

function rowsOfPair(
  relation: 'match' | 'replace',
  before: CanvasDiffItem,
  after: CanvasDiffItem,
  index: number,
): CanvasDiffRow[] {
  if (before.type === 'table' && after.type === 'table') {
    // Uses `replace` even for matching tables, so that each cell gets a kind of its own.
    if (hasSameSpans(before, after)) return [diffTableByPosition('replace', before, after)];
    // With different spans, positions in the rows no longer correspond. Tables with the same id
    // are compared by their layout, and others fall through to a deletion and an insertion.
    if (before.nid && before.nid === after.nid) return [diffTableByStructure(before, after)];
  }
  if (before.type === 'block' && after.type === 'block') return [blockRow(relation, before, after, index)];
  return [wholeItemRow('delete', before, index), wholeItemRow('insert', after, index)];
}

function blockRow(
  relation: 'match' | 'replace',
  before: DiffBlock,
  after: DiffBlock,
  index: number,
): DiffBlockRow {
  // Items can also match by id alone, and then their texts may differ.
  const isEqual = relation === 'match' && before.text === after.text;
  return {
    type: 'block',
    id: `${relation}:${before.id}:${after.id}${relation === 'match' ? '' : `:${index}`}`,
    kind: isEqual ? 'equal' : 'replace',
    tagName: after.tagName,
    beforeNumber: before.number,
    afterNumber: after.number,
    beforeText: before.text,
    afterText: after.text,
    textParts: isEqual ? null : diffText(before.text, after.text),
  };
}

function wholeItemRow(kind: 'delete' | 'insert', item: CanvasDiffItem, index: number): CanvasDiffRow {
  // The item is passed as both versions; the kind decides which side of each cell becomes null.
  if (item.type === 'table') return diffTableByPosition(kind, item, item);
  return {
    type: 'block',
    id: `${kind}:${item.id}:${index}`,
    kind,
    tagName: item.tagName,
    beforeNumber: item.number,
    afterNumber: item.number,
    beforeText: kind === 'delete' ? item.text : null,
    afterText: kind === 'insert' ? item.text : null,
    textParts: null,
  };
}

function hasSameSpans(a: DiffTable, b: DiffTable): boolean {
  return spansOf(a) === spansOf(b);
}

function spansOf({ rows }: DiffTable): string {
  return JSON.stringify(rows.map((row) => row.map(({ rowSpan, colSpan }) => [rowSpan, colSpan])));
}
