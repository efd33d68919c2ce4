/** What the looks of a paragraph may tell, in the order in which it stands there, and the bytes that each takes. */
const looks = [
  { bits: 0xf, bytes: 2 },
  { bits: 0x80, bytes: 2 },
  { bits: 0x10, bytes: 2 },
  { bits: 0x40, bytes: 2 },
  { bits: 0x20, bytes: 4 },
  { bits: 0x800, bytes: 2 },
  { bits: 0x1000, bytes: 2 },
  { bits: 0x2000, bytes: 2 },
  { bits: 0x4000, bytes: 2 },
  { bits: 0x100, bytes: 2 },
  { bits: 0x400, bytes: 2 },
  { bits: 0x8000, bytes: 2 },
  { bits: 0x100000, bytes: 'list' },
  { bits: 0x10000, bytes: 2 },
  { bits: 0xe0000, bytes: 2 },
  { bits: 0x200000, bytes: 2 },
] as const;
const HAS_BULLET = 1;
const PARAGRAPH_ADDITIONS = 4012;
const HAS_NUMBER = 0x1000000;

export interface ParagraphLooks {
  /** Where in the text they end. */
  end: number;
  /** Undefined where the master of the slide says it. */
  hasBullet: boolean | undefined;
}

/** Of the paragraphs of a text; what follows tells the looks of its letters. */
export function* paragraphLooks(data: Buffer): Generator<ParagraphLooks> {
  let end = 0;
  for (let at = 0; at + 12 <= data.length; at += sizeOf(data.subarray(at))) {
    end += data.readUInt32LE(at);
    // Between them stands the level.
    at += 6;
    yield { end, hasBullet: readBullet(data.subarray(at)) };
  }
}

/** Whether the paragraphs with a master's looks have bullets; all levels go by the first one. */
export function hasMasterBullet(textKind: number, data: Buffer): boolean {
  // After the number of levels. The later kinds build on others, and name their levels.
  const firstLevel = data.subarray(textKind < 5 ? 2 : 4);
  return firstLevel.length >= 6 && readBullet(firstLevel) === true;
}

/** Whether an addition to a shape numbers some of its paragraphs. */
export function hasNumbers(addition: Buffer): boolean {
  const isOfParagraphs = addition.length >= 12 && addition.readUInt16LE(2) === PARAGRAPH_ADDITIONS;
  return isOfParagraphs && (addition.readUInt32LE(8) & HAS_NUMBER) !== 0;
}

function readBullet(data: Buffer): boolean | undefined {
  return data.readUInt32LE(0) & HAS_BULLET ? (data.readUInt16LE(4) & HAS_BULLET) !== 0 : undefined;
}

function sizeOf(data: Buffer): number {
  const told = data.readUInt32LE(0);
  let size = 4;
  for (const { bits, bytes } of looks) {
    if (told & bits) size += bytes === 'list' ? 2 + 4 * (data[size] ?? 0) : bytes;
  }
  return size;
}
