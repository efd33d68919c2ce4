import type { DataRecord } from '../hwp-5-records.ts';
import { HangulMarks, hangulFormats, hangulLevel, headingTypes, type ParagraphHead } from './hangul-lists.ts';
import type { Level } from './numbering.ts';

const tags = { numbering: 23, paragraphShape: 25 };
const LEVELS = 7;
/** Before the text of a level stand its looks, the number's format among them. */
const LOOKS = 12;

/** From the records that tell how paragraphs look. */
export function readHwp5Marks(records: Iterable<DataRecord>): HangulMarks {
  const heads = new Map<string, ParagraphHead>();
  const numberings = new Map<string, Level[]>();
  for (const { tag, data } of records) {
    // Paragraphs count their shapes from 0, and shapes the numberings from 1.
    if (tag === tags.numbering) numberings.set(`${numberings.size + 1}`, levelsIn(data));
    if (tag === tags.paragraphShape) heads.set(`${heads.size}`, headIn(data));
  }
  return new HangulMarks(heads, numberings);
}

function headIn(data: Buffer): ParagraphHead {
  if (data.length < 32) return { type: 'NONE', numbering: '', depth: 0 };
  const flags = data.readUInt32LE(0);
  return {
    type: headingTypes[(flags >>> 23) & 3] ?? 'NONE',
    numbering: `${data.readUInt16LE(30)}`,
    depth: (flags >>> 25) & 7,
  };
}

function levelsIn(data: Buffer): Level[] {
  const levels: Level[] = [];
  let position = 0;
  while (levels.length < LEVELS && position + LOOKS + 2 <= data.length) {
    const format = hangulFormats[(data.readUInt32LE(position) >>> 5) & 31]?.[1];
    position += LOOKS;
    const end = position + 2 + 2 * data.readUInt16LE(position);
    levels.push(hangulLevel(format, data.toString('utf16le', position + 2, end)));
    position = end;
  }
  // The number of the first item of each level follows, but for old versions.
  const starts = position + 2;
  if (levels.length < LEVELS || data.length < starts + 4 * LEVELS) return levels;
  return levels.map((level, i) => ({ ...level, start: data.readUInt32LE(starts + 4 * i) }));
}
