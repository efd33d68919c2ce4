/*
 * Recognizes the text of a picture and looks for quotes in it, first word by word and then by
 * similarity of whole lines. Both ways lead to boxes in pixels, which are turned into fractions so
 * that they fit the picture at any zoom.
 */
import { findQuotes } from '#shared/documents/quotes/find-quotes.ts';
import { joinLines } from '#shared/documents/quotes/join-lines.ts';
import type { Region } from '#shared/service-api/conversations.ts';
import { findSimilar } from '../passage/find-similar.ts';
import { recognize } from './recognize.ts';

/** Reads a picture to find where quotes stand in it, as fractions of its size. */
export async function findInImage(
  image: HTMLImageElement,
  quotes: readonly string[],
  signal: AbortSignal,
): Promise<Region[]> {
  const lines = await recognize(image, signal);
  // A line that comes without words is searched as one piece.
  const words = lines.flatMap((line) => line.words ?? [line]);
  const textsOf = (parts: readonly { text: string }[]) => parts.map(({ text }) => text);
  const exact = findQuotes(textsOf(words), quotes).map(({ piece }) => words[piece]);
  // Misread letters can keep every quote from matching exactly. Similar lines are sought only
  // then, so one exact match is enough to skip them.
  const found = exact.length > 0 ? exact : await findSimilarLines();
  const regions = found.flatMap((part) => {
    if (!part) return [];
    // In a picture 1000 wide, a box from 200 to 600 gives x 0.2 and width 0.4.
    const { x0, y0, x1, y1 } = part.bbox;
    const { naturalWidth, naturalHeight } = image;
    return {
      x: x0 / naturalWidth,
      y: y0 / naturalHeight,
      width: (x1 - x0) / naturalWidth,
      height: (y1 - y0) / naturalHeight,
    };
  });
  return joinLines(regions);

  async function findSimilarLines() {
    return (await findSimilar(textsOf(lines), quotes)).map(({ piece }) => lines[piece]);
  }
}
