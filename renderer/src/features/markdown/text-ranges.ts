import type { TextRange } from '#shared/service-api/conversations.ts';

/** A stretch of a text in UTF-16 code units, as strings and source positions count; the end exclusive. */
export interface CodeUnitRange {
  start: number;
  end: number;
}

/**
 * Where ranges in bytes of UTF-8 lie in the text itself, in order. One that begins or ends within a character takes
 * in all of it; malformed ones are left out.
 */
export function byteRangesToCodeUnitRanges(text: string, ranges: readonly TextRange[]): CodeUnitRange[] {
  const valid = ranges.filter(({ start_byte, end_byte }) => start_byte >= 0 && end_byte > start_byte);
  const offsets = valid.flatMap(({ start_byte, end_byte }) => [start_byte, end_byte]);
  const boundaries = findBoundaries(text, offsets);
  return valid
    .map(({ start_byte, end_byte }) => ({
      start: boundaries.get(start_byte)?.before ?? text.length,
      end: boundaries.get(end_byte)?.after ?? text.length,
    }))
    .filter(({ start, end }) => end > start)
    .sort((a, b) => a.start - b.start);
}

/** Those that reach into a part of the text, counted from its beginning; nothing where there are none. */
export function rangesWithin(
  ranges: readonly CodeUnitRange[],
  start: number,
  length: number,
): CodeUnitRange[] | undefined {
  const own = ranges
    .filter((range) => range.start < start + length && range.end > start)
    .map((range) => ({ start: range.start - start, end: range.end - start }));
  return own.length > 0 ? own : undefined;
}

/** The character boundaries around each byte offset; an offset beyond the text has none. */
function findBoundaries(text: string, offsets: readonly number[]) {
  const boundaries = new Map<number, { before: number; after: number }>();
  const remaining = [...new Set(offsets)].sort((a, b) => b - a);
  let [unit, byte] = [0, 0];
  while (remaining.length > 0) {
    const isEnd = unit >= text.length;
    const width = isEnd ? 0 : unitsAt(text, unit);
    const nextByte = byte + (isEnd ? 0 : bytesAt(text, unit));
    for (let next = remaining.at(-1); next !== undefined; next = remaining.at(-1)) {
      if (next === byte) boundaries.set(next, { before: unit, after: unit });
      else if (next < nextByte) boundaries.set(next, { before: unit, after: unit + width });
      else break;
      remaining.pop();
    }
    if (isEnd) break;
    unit += width;
    byte = nextByte;
  }
  return boundaries;
}

export function utf8LengthOf(text: string): number {
  let length = 0;
  for (let unit = 0; unit < text.length; unit += unitsAt(text, unit)) length += bytesAt(text, unit);
  return length;
}

function unitsAt(text: string, unit: number): 1 | 2 {
  return (text.codePointAt(unit) ?? 0) > 0xffff ? 2 : 1;
}

function bytesAt(text: string, unit: number): number {
  const code = text.codePointAt(unit) ?? 0;
  if (code < 0x80) return 1;
  if (code < 0x800) return 2;
  return code > 0xffff ? 4 : 3;
}
