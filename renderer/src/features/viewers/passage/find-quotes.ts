/** A stretch of one of the pieces that a document's text comes in. */
export interface PieceRange {
  piece: number;
  start: number;
  end: number;
}

interface Stretch {
  start: number;
  end: number;
}

/** Belong to the words before them, as the full stop to its sentence. */
const closingSigns = /^[.!?…%"'\p{Pe}\p{Pf}]+/u;
/** Belong to the words after them, as the pound to its sum. */
const openingSigns = /[\p{Sc}\p{Ps}\p{Pi}]+$/u;

/** Of a very common word the first places will do. */
const MAX_STARTS = 1000;

/**
 * Where quotes stand in a text that comes in pieces, whatever spaces, punctuation, case and line breaks either has.
 * Several quotes, the cells of a row, are sought where they stand closest together.
 */
export function findQuotes(pieces: readonly string[], quotes: readonly string[]): PieceRange[] {
  const letters = pieces.map(lettersOf);
  const text = letters.join('');
  const sought = quotes.map(lettersOf).filter((quote) => quote !== '' && text.includes(quote));
  return toPieces(pieces, letters, findTogether(text, sought));
}

/** What makes a text recognisable, in its smallest parts: programs put syllables and accents together differently. */
function lettersOf(text: string): string {
  return text
    .normalize('NFKD')
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]+/gu, '');
}

/** One after the other, in the shortest stretch that has them all. */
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

/** From places among the letters to places in the pieces as they are. */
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
