import { deflateRawSync } from 'node:zlib';
import { CFB } from '@e965/xlsx';
import { expect, test } from 'vitest';
import { readHwp5 } from './hwp-5.ts';

const [paragraph, paragraphText, control, list] = [66, 67, 71, 72];

function record(tag: number, level: number, data: Buffer): Buffer {
  const head = Buffer.alloc(4);
  head.writeUInt32LE(((data.length << 20) | (level << 10) | tag) >>> 0);
  return Buffer.concat([head, data]);
}

const text = (level: number, content: string) => [
  record(paragraph, level, Buffer.alloc(22)),
  record(paragraphText, level + 1, Buffer.from(`${content}\r`, 'utf16le')),
];

/** A control is known by its name, which stands there from back to front. */
const begin = (level: number, name: string) =>
  record(control, level, Buffer.from(name.split('').reverse().join('').padEnd(46, '\0')));

function cell(level: number, column: number, row: number, content: string): Buffer[] {
  const place = Buffer.alloc(34);
  place.writeUInt16LE(1);
  place.writeUInt16LE(column, 8);
  place.writeUInt16LE(row, 10);
  return [record(list, level, place), ...text(level, content)];
}

function documentOf(flags: number, records: Buffer[]): Buffer {
  const header = Buffer.alloc(256);
  header.write('HWP Document File');
  header.writeUInt32LE(flags, 36);
  const archive = CFB.utils.cfb_new();
  CFB.utils.cfb_add(archive, '/FileHeader', header);
  const section = Buffer.concat(records);
  CFB.utils.cfb_add(archive, '/BodyText/Section0', flags & 1 ? deflateRawSync(section) : section);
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

test('a document with a password is refused', () => {
  expect(() => readHwp5(documentOf(0b10, text(0, 'secret')))).toThrow('PasswordProtected');
});
