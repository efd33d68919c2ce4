import { CFB } from '@e965/xlsx';
import { type Level, type List, type NumberFormat, nextMark, numberFormats } from './numbering.ts';

/** Where the main stream tells of each part of the other one: its beginning, and then its length. */
const parts = { styles: 0xa2, paragraphs: 0x102, pieces: 0x1a2, lists: 0x2e2, listUses: 0x2ea };
const TEXT_LENGTH = 0x4c;
const signs = { cellEnd: '\x07', paragraphEnd: '\r', field: '\x13', fieldText: '\x14' };
const PAGE_BYTES = 512;
/** What belongs to the looks of a paragraph. */
const looks = { level: 0x260a, list: 0x460b, tableRow: 0xd608 };
/** Of the values of looks, by the first three bits of their names; 6 stands for those that tell theirs. */
const valueBytes = [1, 1, 2, 4, 2, 2, 0, 3];

const formats: Readonly<Record<number, NumberFormat | 'bullet'>> = {
  0: numberFormats.digits,
  1: numberFormats.capitalRoman,
  2: numberFormats.smallRoman,
  3: numberFormats.capitalLetters,
  4: numberFormats.smallLetters,
  18: numberFormats.circledDigits,
  23: 'bullet',
  24: numberFormats.syllables,
};

/** The list that a paragraph belongs to, counted from 1, and its level there. */
interface Place {
  list?: number;
  level?: number;
}

/**
 * Old word processor documents keep the bullets and numbers of their lists apart from the text. Answers with the mark of
 * the next paragraph that has these words; paragraphs have to be asked for in their order.
 */
export function word97Marks(bytes: Buffer): (text: string) => string | undefined {
  const marks = new Map<string, (string | undefined)[]>();
  try {
    for (const { text, mark } of markedParagraphs(bytes)) {
      const key = wordsOf(text);
      const equal = marks.get(key);
      if (equal) equal.push(mark);
      else marks.set(key, [mark]);
    }
  } catch {
    // The text of a damaged document may still be read.
  }
  return (text) => marks.get(wordsOf(text))?.shift();
}

/** Whoever takes out the text leaves out signs that only programs see. */
function wordsOf(text: string): string {
  return text.replace(/[^\p{L}\p{N}]/gu, '');
}

function* markedParagraphs(bytes: Buffer): Generator<{ text: string; mark: string | undefined }> {
  const file = CFB.read(bytes, { type: 'buffer' });
  const streamOf = (name: string) => Buffer.from(CFB.find(file, name)?.content ?? []);
  const main = streamOf('/WordDocument');
  const other = streamOf(main.readUInt16LE(10) & 0x200 ? '/1Table' : '/0Table');
  const partAt = (place: number) => other.subarray(main.readUInt32LE(place));
  const lengthOf = (place: number) => main.readUInt32LE(place + 4);
  if (lengthOf(parts.lists) === 0) return;

  const lists = readLists(partAt(parts.lists), partAt(parts.listUses));
  const places = readPlaces(
    main,
    partAt(parts.paragraphs),
    lengthOf(parts.paragraphs),
    readStyles(partAt(parts.styles)),
  );
  let text = '';
  let field = 0;
  for (const { letter, end } of lettersOf(main, partAt(parts.pieces))) {
    if (letter === signs.field) field = text.length;
    // Before it stands what makes the text, such as the address of a link.
    else if (letter === signs.fieldText) text = text.slice(0, field);
    if (letter !== signs.paragraphEnd && letter !== signs.cellEnd) {
      text += letter;
      continue;
    }
    const { list: number = 0, level = 0 } = places.get(end) ?? {};
    const list = lists[number - 1];
    yield { text, mark: list && nextMark(list, level) };
    text = '';
  }
}

/** With where each ends in the stream, by which its paragraph's looks are found. */
function* lettersOf(main: Buffer, pieces: Buffer): Generator<{ letter: string; end: number }> {
  let start = 0;
  // Changes that pieces refer to stand before them.
  while (pieces[start] === 1) start += 3 + pieces.readUInt16LE(start + 1);
  const count = (pieces.readUInt32LE(start + 1) - 4) / 12;
  const positions = start + 5;
  let left = main.readUInt32LE(TEXT_LENGTH);
  for (let i = 0; i < count; i++) {
    const length = pieces.readUInt32LE(positions + 4 * (i + 1)) - pieces.readUInt32LE(positions + 4 * i);
    const place = pieces.readUInt32LE(positions + 4 * (count + 1) + 8 * i + 2);
    const isLatin = (place & 0x40000000) !== 0;
    const from = isLatin ? (place & 0x3fffffff) / 2 : place;
    const size = isLatin ? 1 : 2;
    const text = main.toString(isLatin ? 'latin1' : 'utf16le', from, from + size * Math.min(length, left));
    left -= text.length;
    for (let at = 0; at < text.length; at++) yield { letter: text.charAt(at), end: from + size * (at + 1) };
  }
}

/** By where the paragraphs end in the stream. */
function readPlaces(
  main: Buffer,
  pages: Buffer,
  length: number,
  styles: readonly Place[],
): ReadonlyMap<number, Place> {
  const places = new Map<number, Place>();
  const count = (length - 4) / 8;
  for (let i = 0; i < count; i++) {
    const start = PAGE_BYTES * pages.readUInt32LE(4 * (count + 1) + 4 * i);
    const page = main.subarray(start, start + PAGE_BYTES);
    const paragraphs = page.readUInt8(PAGE_BYTES - 1);
    for (let paragraph = 0; paragraph < paragraphs; paragraph++) {
      const at = 2 * page.readUInt8(4 * (paragraphs + 1) + 13 * paragraph);
      if (at === 0) continue;
      const half = page.readUInt8(at);
      const [from, size] = half === 0 ? [at + 2, 2 * page.readUInt8(at + 1)] : [at + 1, 2 * half - 1];
      const style = styles[page.readUInt16LE(from)];
      places.set(page.readUInt32LE(4 * (paragraph + 1)), {
        ...style,
        ...readPlace(page.subarray(from + 2, from + size)),
      });
    }
  }
  return places;
}

function readPlace(data: Buffer): Place {
  const place: Place = {};
  for (let at = 0; at + 2 < data.length; ) {
    const name = data.readUInt16LE(at);
    at += 2;
    if (name === looks.level) place.level = data.readUInt8(at);
    if (name === looks.list) place.list = data.readUInt16LE(at);
    if (name === looks.tableRow) at += 1 + data.readUInt16LE(at);
    else at += valueBytes[name >>> 13] || 1 + data.readUInt8(at);
  }
  return place;
}

/** The places that styles give to their paragraphs, each also by the style that it builds on. */
function readStyles(data: Buffer): Place[] {
  const own: (Place & { base: number })[] = [];
  const count = data.readUInt16LE(2);
  const headBytes = data.readUInt16LE(4);
  let at = 2 + data.readUInt16LE(0);
  for (let i = 0; i < count; i++) {
    const size = data.readUInt16LE(at);
    const style = data.subarray(at + 2, at + 2 + size);
    at += 2 + size;
    const kind = size > headBytes ? style.readUInt16LE(2) : 0;
    own.push({ base: kind >>> 4 });
    if ((kind & 15) !== 1) continue;
    const name = headBytes + 2 * (style.readUInt16LE(headBytes) + 2);
    const from = name + (name % 2);
    own[i] = {
      base: kind >>> 4,
      ...readPlace(style.subarray(from + 4, from + 2 + style.readUInt16LE(from))),
    };
  }
  const withBase = (index: number, depth = 0): Place => {
    const { base, ...place } = own[index] ?? { base: index };
    return base === index || depth > 10 ? place : { ...withBase(base, depth + 1), ...place };
  };
  return own.map((_, index) => withBase(index));
}

/** As paragraphs count them: several may go on with the numbers of the same list. */
function readLists(data: Buffer, uses: Buffer): (List | undefined)[] {
  const lists = new Map<number, List>();
  const count = data.readUInt16LE(0);
  let at = 2 + 28 * count;
  for (let i = 0; i < count; i++) {
    const head = 2 + 28 * i;
    const levels: Level[] = [];
    const depth = data.readUInt8(head + 26) & 1 ? 1 : 9;
    for (let level = 0; level < depth; level++) {
      const [start, format] = [data.readUInt32LE(at), data.readUInt8(at + 4)];
      const text = at + 28 + data.readUInt8(at + 24) + data.readUInt8(at + 25);
      at = text + 2 + 2 * data.readUInt16LE(text);
      // A sign below the space stands for the number of a level.
      const written = Array.from(data.toString('utf16le', text + 2, at), (sign) =>
        sign < ' ' ? `%${sign.charCodeAt(0) + 1}` : sign,
      );
      levels.push({ format: formats[format], text: written.join(''), start });
    }
    lists.set(data.readUInt32LE(head), { levels, counts: [] });
  }
  return Array.from({ length: uses.readUInt32LE(0) }, (_, i) => lists.get(uses.readUInt32LE(4 + 16 * i)));
}
