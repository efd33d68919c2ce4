import type { PieceRange } from '#shared/documents/quotes/find-quotes.ts';

/** The least similarity that counts as a match. */
const MIN_SCORE = 0.6;

/** Finds the text that is most similar to quotes that don't occur literally. */
export async function findSimilar(
  pieces: readonly string[],
  quotes: readonly string[],
): Promise<PieceRange[]> {
  const result = await window.torvan.similaritySearch.searchPage([...pieces], quotes.join(' '));
  const match = result.ok ? result.data[0] : undefined;
  if (!match || match.score < MIN_SCORE) return [];
  return pieces
    .slice(match.startIndex, match.endIndex)
    .map((text, index) => ({ piece: match.startIndex + index, start: 0, end: text.length }));
}
