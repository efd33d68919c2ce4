import type { TextRange } from '#shared/service-api/conversations.ts';
import { utf8LengthOf } from '../../markdown/text-ranges.ts';

/**
 * Finds a cited text in its document, ignoring white space. Returns nothing if it is missing
 * or occurs twice.
 */
export function findCitationByteRange(text: string, citation: string): TextRange[] {
  const needle = withoutSpace(citation);
  const compact = needle && withoutSpace(text);
  const index = needle ? compact.indexOf(needle) : -1;
  if (index === -1 || compact.includes(needle, index + 1)) return [];
  const start = positionOf(text, index);
  const end = start + positionOf(text.slice(start), needle.length - 1) + 1;
  const start_byte = utf8LengthOf(text.slice(0, start));
  return [{ start_byte, end_byte: start_byte + utf8LengthOf(text.slice(start, end)) }];
}

function withoutSpace(text: string): string {
  return text.replace(/\s+/g, '');
}

/** The offset of the character with the given number of characters before it, not counting white space. */
function positionOf(text: string, count: number): number {
  let remaining = count;
  for (const { 0: word, index } of text.matchAll(/\S+/g)) {
    if (remaining < word.length) return index + remaining;
    remaining -= word.length;
  }
  return text.length;
}
