/** A range in one of the pieces of a document's text. */
export interface PieceRange {
  piece: number;
  start: number;
  end: number;
}

interface Stretch {
  start: number;
  end: number;
}

/** Punctuation that is marked together with the word before it, such as a full stop. */
const closingSigns = /^[.!?…%"'\p{Pe}\p{Pf}]+/u;
/** Signs that are marked together with the word after them, such as "£". */
const openingSigns = /[\p{Sc}\p{Ps}\p{Pi}]+$/u;

/** The most places of a word that are considered. */
const MAX_STARTS = 1000;

/**
 * Finds quotes in a text that is split into pieces, ignoring spaces, punctuation, case and line breaks.
 * Several quotes, such as the cells of a row, are found where they are closest together.
 */
export function findQuotes(pieces: readonly string[], quotes: readonly string[]): PieceRange[] {
  const letters = pieces.map(lettersOf);
  const text = letters.join('');
  const sought = quotes.map(lettersOf).filter((quote) => quote !== '' && text.includes(quote));
  return toPieces(pieces, letters, findTogether(text, sought));
}

/** Normalises a text to single letters, since programs compose syllables and accents differently. */
function lettersOf(text: string): string {
  return text
    .normalize('NFKD')
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]+/gu, '');
}

/** The shortest range that contains all of them in order. */
function findTogether(text: string, quotes: readonly string[]): Stretch[] {
  const [first = '', ...others] = quotes;
  let best: Stretch[] = [];
  let shortest = Number.POSITIVE_INFINITY;
  let start = first ? text.indexOf(first) : -1;
  for (let count = 0; start !== -1 && count < MAX_STARTS; count++, start = text.indexOf(first, start + 1)) {
    const places = [{ start, end: start + first.length }];
    for (const quote of others) {
      const next = text.indexOf(quote, places.at(-1)?.end);
      if (next !== -1) places.push({ start: next, end: next + quote.length });
    }
    const span = (places.at(-1)?.end ?? 0) - start;
    if (places.length < best.length || (places.length === best.length && span >= shortest)) continue;
    [best, shortest] = [places, span];
    if (others.length === 0) break;
  }
  return best;
}

/** Converts offsets in the normalised text to ranges in the original pieces. */
function toPieces(
  pieces: readonly string[],
  letters: readonly string[],
  stretches: readonly Stretch[],
): PieceRange[] {
  const ranges: PieceRange[] = [];
  let before = 0;
  for (const [piece, text] of pieces.entries()) {
    const count = letters[piece]?.length ?? 0;
    for (const { start, end } of stretches) {
      const [from, to] = [Math.max(0, start - before), Math.min(count, end - before)];
      if (to <= from) continue;
      const range = withinPiece(text, from, to);
      if (start - before === from)
        range.start -= openingSigns.exec(text.slice(0, range.start))?.[0].length ?? 0;
      if (end - before === to) range.end += closingSigns.exec(text.slice(range.end))?.[0].length ?? 0;
      ranges.push({ piece, ...range });
    }
    before += count;
  }
  return ranges;
}

function withinPiece(text: string, firstLetter: number, endLetter: number): Stretch {
  let position = 0;
  let count = 0;
  let start = 0;
  for (const character of text) {
    const next = count + lettersOf(character).length;
    if (count <= firstLetter && next > firstLetter) start = position;
    position += character.length;
    count = next;
    if (count >= endLetter) break;
  }
  return { start, end: position };
}
