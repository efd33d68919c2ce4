/*
 * Carries out one change on the chosen pieces of a file, or returns the hindrance before anything
 * is changed. revisePart picks a function by the kind of change, and these edit the blocks in
 * place, so the caller's array holds the result and undefined means success. Texts are written
 * back through the holder of a piece, with offsets into its text, while paragraphs and rows are
 * looked up by identity. A block or row must therefore stay the same object until the last step
 * that looks for it, and several edits of one text run from its end to its start.
 */
import { isSummaryRow } from '../../../answers/tables/is-summary-row.ts';
import { readQuantity, unitOf } from '../../../answers/tables/quantity.ts';
import { findWording, withoutBlank } from '../../../canvases/revising/replace-wording.ts';
import { sentencesIn } from '../../../canvases/revising/sentences.ts';
import { type Block, BULLET, type TextBlock } from '../../../processing/markup-blocks.ts';
import { toNumber, widthOf } from '../table.ts';
import { isWhole, type Piece, textOf, writePiece } from './piece.ts';
import type { FileRevision } from './read-file-revision.ts';

/** Why a change that was understood is not made. */
export type Hindrance =
  | 'wordingMissing'
  | 'alreadyShort'
  | 'noNumbers'
  | 'tooManyCells'
  /** It takes rows of a table, or else paragraphs. */
  | 'noRows'
  | 'noParagraphs';

/** What to carry out. The texts to add have been found or dictated. */
export type PartRevision =
  Exclude<FileRevision, { kind: 'add' | 'write' }> | { kind: 'write'; texts: readonly string[] };

/** Changes a part of a file, and nothing else in its blocks. */
export function revisePart(
  blocks: Block[],
  pieces: readonly Piece[],
  revision: PartRevision,
  isWholeFile = false,
): Hindrance | undefined {
  switch (revision.kind) {
    case 'replace':
      return replace(blocks, pieces, revision);
    case 'delete':
      for (const piece of pieces) remove(blocks, piece);
      return undefined;
    case 'shorten':
      return shorten(blocks, pieces, revision, isWholeFile);
    case 'calculate':
      return calculate(pieces, revision);
    case 'list':
      return makeList(blocks, pieces, revision.style);
    case 'heading':
      return makeHeading(blocks, pieces, revision.text);
    case 'write':
      return write(blocks, pieces, revision.texts);
    case 'addRow':
      return addRow(pieces, revision);
    case 'deleteRows':
      return deleteRows(blocks, pieces);
  }
}

/**
 * Without `from` the pieces get the new text as a whole. Otherwise each piece is searched for the
 * wording, and only if none has it is the wording tried as the name of a column.
 */
function replace(
  blocks: Block[],
  pieces: readonly Piece[],
  { from, to }: Extract<FileRevision, { kind: 'replace' }>,
): Hindrance | undefined {
  if (from === undefined) return rewrite(blocks, pieces, to);
  // The filter also makes the edits, so it has to visit each piece. A search that stops at the
  // first match would leave the wording in the others.
  const changed = pieces.filter((piece) => replaceWording(blocks, piece, from, to));
  if (changed.length > 0) return undefined;
  // "The price" is also what stands in the column of that name.
  const name = from.toLowerCase().replace(/^the /, '');
  // "The Price" has become "price" here, which fits the cells whose heading is "Price".
  const named = pieces.filter(({ holder }) => holder.heading?.trim().toLowerCase() === name);
  return named.length > 0 ? rewrite(blocks, named, to) : 'wordingMissing';
}

/**
 * One text stands in for all pieces. Each chosen cell gets it, but of several paragraphs only the
 * first does and the others go, or the text would be repeated.
 */
function rewrite(blocks: Block[], pieces: readonly Piece[], text: string): undefined {
  for (const [i, piece] of pieces.entries()) {
    if (i === 0 || piece.holder.row) writePiece(piece, text);
    else remove(blocks, piece);
  }
}

/** Returns whether the text has the wording. */
function replaceWording(blocks: Block[], piece: Piece, from: string, to: string): boolean {
  const text = textOf(piece);
  // A spreadsheet may group the digits of a number differently than the file.
  const number = toNumber(from);
  // Only a cell is compared by value, and then all of its text counts as the match, not just the
  // digits.
  const isNumber = piece.holder.row && number !== undefined && toNumber(text) === number;
  // If both wordings are bare digits, only the number in the cell is exchanged, so that currency
  // and unit stay: "$1,200 net" with "1500" becomes "$1500 net". The old sign goes with the old
  // number. Any other new wording takes the place of the whole cell.
  const written =
    isDigits(from) && isDigits(to)
      ? text.replace(/[-−–△]?(\p{Sc}?)\d[\d,.]*/u, (_, currency) => currency + to)
      : to;
  const changes = isNumber ? [{ start: 0, end: text.length, text: written }] : findWording(text, from, to);
  // From the last change to the first, as a new text of another length would shift the offsets of
  // those behind it.
  for (const change of changes.toReversed()) {
    const [start, end] = [piece.start + change.start, piece.start + change.end];
    writePiece({ ...piece, start, end }, change.text);
  }
  // Replacing wording by nothing can empty the text. A paragraph should not stay behind blank, and
  // remove knows to keep cells.
  if (changes.length > 0 && !piece.holder.text.trim()) remove(blocks, piece);
  return changes.length > 0;
}

const isDigits = (text: string) => /^-?[\d,.]+$/.test(text);

/** Removes a text, and its paragraph if nothing is left of it. Cells stay, so that the table keeps its shape. */
function remove(blocks: Block[], piece: Piece): void {
  // The block must still be in the list: for an unknown one indexOf gives -1, and splice would
  // then take out the last block.
  const { holder, start, end } = piece;
  if (isWhole(piece) && !holder.row) {
    blocks.splice(blocks.indexOf(holder.block), 1);
    return;
  }
  writePiece({ holder, start, end: withoutBlank(holder.text, { start, end, text: '' }).end }, '');
  // If the last sentence goes, the blank in front of it is left over: "Ask first. Pay later."
  // would end as "Ask first. ".
  holder.text = holder.text.trimEnd();
}

/**
 * Several texts are cut as one if a number of sentences is wanted, or if each of them is a single sentence. Not in a
 * whole file, whose first half would be no shorter text.
 */
function shorten(
  blocks: Block[],
  pieces: readonly Piece[],
  { sentences: wanted }: Extract<FileRevision, { kind: 'shorten' }>,
  isWholeFile: boolean,
): Hindrance | undefined {
  // Headings are neither counted nor cut, so a selection of nothing but headings ends as
  // 'alreadyShort'. Each sentence becomes a piece of its own, with its offsets moved from the
  // chosen text to the text of the holder.
  const texts = pieces
    .filter(({ holder }) => holder.block.kind !== 'heading')
    .map((piece) =>
      sentencesIn(textOf(piece)).map(({ text, start }) => {
        return { ...piece, start: piece.start + start, end: piece.start + start + text.length };
      }),
    );
  const isOneText = wanted !== undefined || (!isWholeFile && texts.every(({ length }) => length === 1));
  // Cells are never joined, so each is shortened by itself, even if a number of sentences is
  // wanted.
  const groups = isOneText && !pieces[0]?.holder.row ? [texts.flat()] : texts;
  // Without a wanted number the larger half stays: of 3 sentences 2 are kept and 1 is dropped, and
  // a single sentence is kept.
  const dropped = groups.flatMap((sentences) => sentences.slice(wanted ?? Math.ceil(sentences.length / 2)));
  // Last sentences first, so that the offsets of earlier ones in the same text still hold.
  for (const sentence of dropped.reverse()) remove(blocks, sentence);
  return dropped.length > 0 ? undefined : 'alreadyShort';
}

/**
 * Multiplies first and adds then: "9,000" with factor 1.1 and summand 0 becomes "9,900". Pieces
 * that are no quantity are passed over.
 */
function calculate(
  pieces: readonly Piece[],
  { factor, summand }: Extract<FileRevision, { kind: 'calculate' }>,
): Hindrance | undefined {
  const numbers = pieces.flatMap((piece) => {
    const quantity = readQuantity(textOf(piece));
    return quantity ? { piece, value: quantity.value } : [];
  });
  const amounts = numbers.filter(({ piece }) => !isLabel(piece));
  // Labels are left alone only beside real amounts. If nothing but labels is chosen, they must be
  // what is meant, and are calculated.
  for (const { piece, value } of amounts.length > 0 ? amounts : numbers) {
    writePiece(piece, writtenLike(textOf(piece), value * factor + summand));
  }
  return numbers.length > 0 ? undefined : 'noNumbers';
}

/** Beside amounts "3월" tells what they are about, and so does "2026" in the first row. */
function isLabel(piece: Piece): boolean {
  // A bare year from 1900 to 2099 is a label only in the first row of a table; further down it
  // counts as an amount.
  const { block, row } = piece.holder;
  const isFirstRow = block.kind === 'table' && row === block.rows[0];
  return (
    /\d\s?(?:년도?|월|일|분기|주차?)$/.test(textOf(piece)) ||
    (isFirstRow && /^(?:19|20)\d\d$/.test(textOf(piece)))
  );
}

/** With the unit of a cell, and its way of grouping digits. */
function writtenLike(cell: string, value: number, decimals = 2): string {
  // A cell that can't be read as a quantity lends no unit, and the bare number is written.
  const like = readQuantity(cell) ?? { before: '', after: '', decimals: 0 };
  // The size is formatted without its sign, because the minus belongs in front of a currency, not
  // between it and the digits. Rounding also hides the tail of a float such as 9900.000000000002.
  const size = Math.abs(value).toLocaleString('en-US', {
    minimumFractionDigits: like.decimals,
    maximumFractionDigits: Math.max(like.decimals, decimals),
    useGrouping: cell.includes(','),
  });
  if (value >= 0) return `${like.before}${size}${like.after}`;
  // Keeps the minus sign the cell already uses, such as "△". A "+" has to go, or a sum that has
  // become negative would show both signs.
  const minus = /[-−–△]/.exec(cell)?.[0] ?? '-';
  return `${minus}${like.before.replace('+', '')}${size}${like.after}`;
}

/**
 * One chosen text is cut out of its paragraph and gives an item for each sentence. Several give an
 * item for each paragraph, headings included, while tables among them stay as they are.
 */
function makeList(
  blocks: Block[],
  pieces: readonly Piece[],
  style: 'bullets' | 'numbers' | 'tasks',
): Hindrance | undefined {
  const [first, ...others] = pieces;
  const alone = first && others.length === 0 ? takeApart(blocks, first) : undefined;
  // Pieces can share a block. Without the set it would be looked up again after it had been
  // replaced.
  const chosen = alone ? [alone] : [...new Set(pieces.map(({ holder }) => holder.block))];
  const paragraphs = chosen.flatMap((block) => (block.kind === 'table' ? [] : [block]));
  if (paragraphs.length === 0) return 'noParagraphs';
  // Counts across all paragraphs, so that the second one goes on with "2." and does not start
  // anew.
  let count = 0;
  for (const block of paragraphs) {
    const items = paragraphs.length > 1 ? [block] : sentencesIn(block.text);
    const marked = items.map(({ text }): Block => {
      const mark = style === 'numbers' ? `${++count}.` : BULLET;
      return { kind: 'paragraph', text: text.trim(), mark };
    });
    blocks.splice(blocks.indexOf(block), 1, ...marked);
  }
  return undefined;
}

/**
 * Only the first piece matters. A given text renames a heading or is put as a new one above the
 * paragraph; without a text the chosen words themselves become the heading.
 */
function makeHeading(blocks: Block[], [first]: readonly Piece[], text?: string): Hindrance | undefined {
  const block = first?.holder.block;
  if (!block || block.kind === 'table') return 'noParagraphs';
  if (text && block.kind === 'heading') block.text = text;
  else if (text) blocks.splice(blocks.indexOf(block), 0, { kind: 'heading', text });
  else {
    const chosen = takeApart(blocks, first) ?? block;
    blocks.splice(blocks.indexOf(chosen), 1, { kind: 'heading', text: chosen.text });
  }
  return undefined;
}

/** Makes the words around a chosen text paragraphs of their own. Returns the one with the chosen text, if it is no cell. */
function takeApart(blocks: Block[], { holder, start, end }: Piece): TextBlock | undefined {
  const { block, text } = holder;
  if (block.kind === 'table') return undefined;
  // Mere punctuation or blanks around the choice are no paragraph and stay with it: "Ask first"
  // chosen in "Ask first." takes the whole block.
  const hasWords = (part: string) => /[\p{L}\p{N}]/u.test(part);
  const from = hasWords(text.slice(0, start)) ? start : 0;
  const to = hasWords(text.slice(end)) ? end : text.length;
  if (from === 0 && to === text.length) return block;
  const [before, chosen, after] = [text.slice(0, from), text.slice(from, to), text.slice(to)].map(
    (part): TextBlock => ({ kind: 'paragraph', text: part.trim() }),
  ) as [TextBlock, TextBlock, TextBlock];
  // Only the words before keep the kind and mark of the block. Empty parts are left out.
  const parts = [{ ...block, text: before.text }, chosen, after].filter((part) => part.text);
  blocks.splice(blocks.indexOf(block), 1, ...parts);
  // This very object is in the list, so callers can find it with indexOf.
  return chosen;
}

/**
 * Adds the texts as paragraphs behind the block of the last piece, or at the end if there is no
 * piece.
 */
function write(blocks: Block[], pieces: readonly Piece[], texts: readonly string[]): undefined {
  const last = pieces.at(-1)?.holder.block;
  const end = last ? blocks.indexOf(last) + 1 : blocks.length;
  blocks.splice(end, 0, ...texts.map((text): Block => ({ kind: 'paragraph', text })));
}

function addRow(
  pieces: readonly Piece[],
  { cells, isTotal }: Extract<FileRevision, { kind: 'addRow' }>,
): Hindrance | undefined {
  // The last chosen row decides which table is meant and where the new row goes.
  const { block, row } = pieces.findLast(({ holder }) => holder.row)?.holder ?? {};
  if (block?.kind !== 'table' || !row) return 'noRows';
  const width = widthOf(block.rows);
  if (cells.length > width) return 'tooManyCells';
  const chosen = new Set(pieces.map(({ holder }) => holder.row));
  // A total with one row chosen is for the whole table and goes to its end. With several rows
  // chosen, it sums just these and follows the last of them.
  const isOfAll = isTotal && chosen.size === 1;
  const [heading = [], ...others] = block.rows;
  // Rows that are sums already are left out, or their amounts would count twice.
  const summed = others.filter((one) => !isSummaryRow(one) && (isOfAll || chosen.has(one)));
  const added = Array.from({ length: width }, (_, column) => {
    const isSummed = isTotal && !numbering.test(heading[column] ?? '');
    // Given cells come before sums: with "Total" as the only one, above it 2 and 3 in the second
    // column, the row is "Total", "5". Empty cells are skipped, so they don't spoil a sum.
    return cells[column] ?? (isSummed ? sumOf(summed.flatMap((one) => one[column] || [])) : '');
  });
  block.rows.splice(isOfAll ? block.rows.length : block.rows.indexOf(row) + 1, 0, added);
  return undefined;
}

/** Columns whose numbers are no amounts. */
const numbering = /\b(?:year|id|code)\b|\b(?:no|nr)\.?$|\bnumber$|연도|년도|번호|코드/i;

/** Empty unless all cells are numbers with the same unit. */
function sumOf(cells: readonly string[]): string {
  const quantities = cells.map(readQuantity);
  const [first] = quantities;
  if (!first) return '';
  // Starts at two decimals, and more are allowed if a cell has more, so that the sum is not
  // rounded more coarsely than its parts.
  let [sum, decimals] = [0, 2];
  for (const quantity of quantities) {
    if (!quantity || unitOf(quantity) !== unitOf(first)) return '';
    sum += quantity.value;
    decimals = Math.max(decimals, quantity.decimals);
  }
  // A cell with a comma is the better model: "900" and "1,200" give "2,100", where the first cell
  // alone would give "2100".
  return writtenLike(cells.find((cell) => cell.includes(',')) ?? cells[0] ?? '', sum, decimals);
}

/**
 * Rows are matched by identity, so equal rows that were not chosen stay. A table that loses all
 * rows is removed if there are other blocks; as the only block it keeps one blank row of the same
 * width.
 */
function deleteRows(blocks: Block[], pieces: readonly Piece[]): undefined {
  const chosen = new Set(pieces.map(({ holder }) => holder.row));
  const tables = new Set(pieces.map(({ holder }) => holder.block));
  // A line of a text.
  if ([...tables].every(({ kind }) => kind !== 'table')) for (const piece of pieces) remove(blocks, piece);
  for (const table of tables) {
    if (table.kind !== 'table') continue;
    const left = table.rows.filter((row) => !chosen.has(row));
    if (left.length === 0 && blocks.length > 1) blocks.splice(blocks.indexOf(table), 1);
    // A spreadsheet has at least one row.
    else table.rows = left.length > 0 ? left : [table.rows[0]?.map(() => '') ?? ['']];
  }
}
