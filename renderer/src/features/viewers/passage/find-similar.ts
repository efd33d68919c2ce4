import type { PieceRange } from './find-quotes.ts';

/** Below this a run of text has little to do with the passage. */
const MIN_SCORE = 0.6;

/** The run of pieces that comes closest to quotes which are not there to the letter. */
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
