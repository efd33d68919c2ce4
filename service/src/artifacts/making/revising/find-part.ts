import type { CellRange } from '#shared/service-api/cell-range.ts';
import type { FilePart } from '#shared/service-api/file-targets.ts';
import { type Block, markedText } from '../../../processing/markup-blocks.ts';
import { slidesOf } from '../slides.ts';
import { cellIn, holdersIn, type Piece, type TextHolder, textOf, wholeOf } from './piece.ts';

/** `missing`: it is not there. `ambiguous`: it is there several times, and nothing tells which one is meant. */
export type NotFound = 'missing' | 'ambiguous';

type Passage = Extract<FilePart, { kind: 'passage' }>;

interface FileText {
  blocks: readonly Block[];
  /** Whether the bullets and numbers of lists are part of the text that people see and select. */
  hasMarks: boolean;
}

/** Finds a part of a file. Its texts are in the order in which they are read. */
export function findPart({ blocks, hasMarks }: FileText, part?: FilePart): Piece[] | NotFound {
  switch (part?.kind) {
    case undefined:
      return blocks.flatMap(holdersIn).map(wholeOf);
    case 'cells':
      return cellsIn(blocks, part.range);
    case 'passage':
      return passageIn({ blocks, hasMarks }, part);
    case 'slide':
      return slidesOf(blocks)[part.number - 1]?.flatMap(holdersIn).map(wholeOf) ?? 'missing';
  }
}

export function isSameText(pieces: readonly Piece[], others: readonly Piece[]): boolean {
  // The same number stands in many rows, whose first cells tell them apart.
  const wordsOf = (piece: Piece) => [textOf(piece), piece.holder.row?.[0]].join('\n');
  return (
    pieces.length === others.length &&
    pieces.every((piece, i) => wordsOf(piece) === wordsOf(others[i] as Piece))
  );
}

function cellsIn(blocks: readonly Block[], range: CellRange): Piece[] | NotFound {
  if (range.row_start < 1 || range.column_start < 1) return 'missing';
  const table = blocks.find((block) => block.kind === 'table');
  const pieces = table?.rows.slice(range.row_start - 1, range.row_end).flatMap((row) =>
    row.slice(range.column_start - 1, range.column_end).map((_, i) => {
      return wholeOf(cellIn(table, row, range.column_start - 1 + i));
    }),
  );
  return pieces?.length ? pieces : 'missing';
}

/** Where a letter of the text is. Of a mark, it is the beginning of the text after it. */
interface Letter {
  holder: TextHolder;
  offset: number;
  isMark: boolean;
}

/** Compares letters only, because a preview breaks lines and separates cells in its own way. */
function passageIn(text: FileText, { text: wanted, before, after }: Passage): Piece[] | NotFound {
  const { letters, places } = lettersIn(text);
  const sought = comparable(wanted);
  if (!sought) return 'missing';
  const [shownBefore, shownAfter] = [reversed(comparable(before)), comparable(after)];
  const found: { start: number; fit: number }[] = [];
  for (let start = letters.indexOf(sought); start >= 0; start = letters.indexOf(sought, start + 1)) {
    const end = start + sought.length;
    const earlier = reversed(letters.slice(Math.max(0, start - shownBefore.length), start));
    const later = letters.slice(end, end + shownAfter.length);
    found.push({ start, fit: commonLength(earlier, shownBefore) + commonLength(later, shownAfter) });
  }
  found.sort((one, other) => other.fit - one.fit);
  const [best, second] = found;
  if (!best) return 'missing';
  if (best.fit === second?.fit) return 'ambiguous';
  const pieces = piecesOf(places.slice(best.start, best.start + sought.length));
  return pieces.length > 0 ? pieces : 'missing';
}

function lettersIn({ blocks, hasMarks }: FileText): { letters: string; places: Letter[] } {
  const letters: string[] = [];
  const places: Letter[] = [];
  for (const holder of blocks.flatMap(holdersIn)) {
    const { block, text } = holder;
    const shown = hasMarks && block.kind !== 'table' ? markedText(block) : text;
    const markLength = shown.length - text.length;
    for (let i = 0; i < shown.length; i++) {
      for (const letter of comparable(shown[i] ?? '')) {
        letters.push(letter);
        places.push({ holder, offset: Math.max(0, i - markLength), isMark: i < markLength });
      }
    }
  }
  return { letters: letters.join(''), places };
}

function piecesOf(places: readonly Letter[]): Piece[] {
  const pieces: Piece[] = [];
  for (const { holder, offset, isMark } of places) {
    const last = pieces.at(-1);
    if (last?.holder === holder) last.end = offset + 1;
    else if (!isMark) pieces.push({ holder, start: offset, end: offset + 1 });
  }
  return pieces;
}

/** Without spaces and the signs that allow a long word to break. A preview may also show "m²" for "㎡". */
function comparable(text: string): string {
  return text.normalize('NFKD').replace(/[\s\u200b]+/g, '');
}

function commonLength(one: string, other: string): number {
  let length = 0;
  while (length < one.length && one[length] === other[length]) length++;
  return length;
}

const reversed = (text: string) => text.split('').reverse().join('');
