import type { TextRange } from '#shared/service-api/conversations.ts';
import { utf8LengthOf } from '../../markdown/text-ranges.ts';

/**
 * Where a cited text stands in its document, whatever white space either has. A text that is not there, or there
 * twice, has no place.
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

/** Of the character before which there are so many others, white space not counted. */
function positionOf(text: string, count: number): number {
  let remaining = count;
  for (const { 0: word, index } of text.matchAll(/\S+/g)) {
    if (remaining < word.length) return index + remaining;
    remaining -= word.length;
  }
  return text.length;
}
