/*
 * Checks the reader of binary Hangul documents against files that are built here byte by byte. The
 * helpers build on each other: records are packed from a head and data, grouped into paragraphs,
 * controls and cells, and joined into the streams of a compound file.
 */
import { deflateRawSync } from 'node:zlib';
import { CFB } from '@e965/xlsx';
import { expect, test } from 'vitest';
import { readHwp5 } from './hwp-5.ts';

const [paragraph, paragraphText, control, list] = [66, 67, 71, 72];

function record(tag: number, level: number, data: Buffer): Buffer {
  const head = Buffer.alloc(4);
  // The tag takes the low 10 bits, the level the next 10 and the size the top 12: tag 67, level 1
  // and 4 bytes give 67 + 1024 + 4194304. The shift by 0 keeps the number unsigned from 2048 bytes
  // on. Data has to stay below 4095 bytes, since that size announces a longer one after the head.
  head.writeUInt32LE(((data.length << 20) | (level << 10) | tag) >>> 0);
  return Buffer.concat([head, data]);
}

function text(level: number, content: string, shape = 0): Buffer[] {
  const head = Buffer.alloc(22);
  // The reader looks for the number of the paragraph's shape at byte 8.
  head.writeUInt16LE(shape, 8);
  return [
    record(paragraph, level, head),
    record(paragraphText, level + 1, Buffer.from(`${content}\r`, 'utf16le')),
  ];
}

/** A control is known by its name, which stands there from back to front. */
const begin = (level: number, name: string) =>
  record(control, level, Buffer.from(name.split('').reverse().join('').padEnd(46, '\0')));

function cell(level: number, column: number, row: number, content: string): Buffer[] {
  const place = Buffer.alloc(34);
  place.writeUInt16LE(1);
  place.writeUInt16LE(column, 8);
  place.writeUInt16LE(row, 10);
  // The cell's text lies on the level of the cell itself, which is still deeper than the table's
  // control, so it counts as part of the table.
  return [record(list, level, place), ...text(level, content)];
}

function documentOf(flags: number, records: Buffer[], looks?: Buffer[]): Buffer {
  const header = Buffer.alloc(256);
  header.write('HWP Document File');
  header.writeUInt32LE(flags, 36);
  const archive = CFB.utils.cfb_new();
  CFB.utils.cfb_add(archive, '/FileHeader', header);
  const add = (path: string, all: Buffer[]) => {
    const data = Buffer.concat(all);
    // Bit 0 of the flags tells the reader to unpack, so the data has to be packed by the same bit.
    CFB.utils.cfb_add(archive, path, flags & 1 ? deflateRawSync(data) : data);
  };
  add('/BodyText/Section0', records);
  if (looks) add('/DocInfo', looks);
  return CFB.write(archive, { type: 'buffer' });
}

/** Stands where the table is, and takes eight places. */
const anchor = `\u000b${'x'.repeat(6)}\u000b`;

test.each([0, 1])('paragraphs and tables are read, and page heads are not (packed: %i)', (flags) => {
  const document = documentOf(flags, [
    ...text(0, '보증금은 5천만 원이다.'),
    begin(1, 'head'),
    ...text(2, 'Page head'),
    ...text(0, `${anchor}요금은 아래와 같다.`),
    begin(1, 'tbl '),
    ...cell(2, 0, 0, '품목'),
    ...cell(2, 1, 0, '값'),
    ...cell(2, 0, 1, '필터'),
    ...cell(2, 1, 1, '3만 원'),
    ...text(0, '끝이다.'),
  ]);
  // The page head is left out because its text lies deeper than its control. The anchor adds no
  // letters, and the table follows the paragraph that holds it.
  expect(readHwp5(document).sections).toEqual([
    [
      { kind: 'paragraph', text: '보증금은 5천만 원이다.' },
      { kind: 'paragraph', text: '요금은 아래와 같다.' },
      {
        kind: 'table',
        rows: [
          ['품목', '값'],
          ['필터', '3만 원'],
        ],
      },
      { kind: 'paragraph', text: '끝이다.' },
    ],
  ]);
});

test('paragraphs have the bullets and numbers of their shapes', () => {
  const [numbering, paragraphShape] = [23, 25];
  const [digits, syllables] = [0, 8];
  const levelOf = (format: number, looks: string) => {
    const data = Buffer.alloc(14);
    data.writeUInt32LE(format << 5);
    data.writeUInt16LE(looks.length, 12);
    return Buffer.concat([data, Buffer.from(looks, 'utf16le')]);
  };
  const levels = [levelOf(digits, '^1.'), levelOf(syllables, '(^2)')];
  // The starts come after seven levels, so the unused ones are filled in to keep them in place.
  while (levels.length < 7) levels.push(levelOf(digits, ''));
  const starts = Buffer.alloc(2 + 7 * 4);
  // The first level starts at 3, which shows that the start is read and not taken to be 1.
  for (let level = 0; level < 7; level++) starts.writeUInt32LE(level === 0 ? 3 : 1, 2 + level * 4);

  const shapeOf = (type: number, level: number) => {
    const data = Buffer.alloc(54);
    data.writeUInt32LE(((level << 25) | (type << 23)) >>> 0);
    data.writeUInt16LE(1, 30);
    return record(paragraphShape, 1, data);
  };
  const [plain, outline, number, bullet] = [0, 1, 2, 3];
  const looks = [
    record(numbering, 1, Buffer.concat([...levels, starts])),
    shapeOf(plain, 0),
    shapeOf(number, 0),
    shapeOf(number, 1),
    shapeOf(bullet, 0),
    shapeOf(outline, 2),
  ];
  const items = ['이사 준비를 한다.', '상자를 산다.', '큰 상자이다.', '작은 상자이다.', '짐을 싼다.'];
  const shapes = [0, 1, 2, 2, 1];
  const document = documentOf(
    1,
    items.flatMap((item, i) => text(0, item, shapes[i])),
    looks,
  );
  const marks = readHwp5(document)
    .sections.flat()
    .map((block) => block.kind !== 'table' && block.mark);
  // The two deeper items count on their own, and the first level then goes on from 3 to 4.
  expect(marks).toEqual([undefined, '3.', '(가)', '(나)', '4.']);
  const others = documentOf(0, [...text(0, '열쇠를 챙긴다.', 3), ...text(0, '끝이다.', 4)], looks);
  expect(readHwp5(others).sections).toMatchObject([[{ mark: '•' }, { text: '끝이다.' }]]);
});

test('a document with a password is refused', () => {
  // Only bit 1 is set, so the document is locked but not packed.
  expect(() => readHwp5(documentOf(0b10, text(0, 'secret')))).toThrow('PasswordProtected');
});
