import { CFB } from '@e965/xlsx';
import { expect, test } from 'vitest';
import { markedText } from '../markup-blocks.ts';
import { readPowerPoint97 } from './powerpoint-97.ts';

function record(tag: number, data: Buffer, version = 0): Buffer {
  const head = Buffer.alloc(8);
  head.writeUInt16LE(version);
  head.writeUInt16LE(tag, 2);
  head.writeUInt32LE(data.length, 4);
  return Buffer.concat([head, data]);
}

const container = (tag: number, ...records: Buffer[]) => record(tag, Buffer.concat(records), 15);
const numbers = (...values: number[]) => Buffer.from(Uint32Array.from(values).buffer);
const text = (content: string) => record(4000, Buffer.from(content, 'utf16le'));

test('slides are read in their order, each in its last version', () => {
  const stream: Buffer[] = [];
  const add = (part: Buffer) => {
    const place = Buffer.concat(stream).length;
    stream.push(part);
    return place;
  };
  // Text lies in the slide or, where its layout has a place for it, in the document's list of slides.
  const list = container(
    4080,
    record(1011, numbers(3, 0, 0, 0, 0)),
    text('매출\r지난해보다 늘었다.'),
    record(1011, numbers(2, 0, 0, 0, 0)),
  );
  add(container(1000, list));
  const old = add(container(1006, text('Old plan')));
  const first = add(container(1006, container(1036)));
  const second = add(container(1006, container(1036, text('Plan'), record(4008, Buffer.from('Sell more.')))));
  add(record(6002, numbers((2 << 20) | 2, old, first)));
  add(record(6002, numbers((1 << 20) | 2, second)));

  const archive = CFB.utils.cfb_new();
  CFB.utils.cfb_add(archive, '/PowerPoint Document', Buffer.concat(stream));
  expect(readPowerPoint97(CFB.write(archive, { type: 'buffer' })).sections).toEqual([
    [
      { kind: 'heading', text: '매출' },
      { kind: 'paragraph', text: '지난해보다 늘었다.' },
    ],
    [
      { kind: 'heading', text: 'Plan' },
      { kind: 'paragraph', text: 'Sell more.' },
    ],
  ]);
});

test('texts on slides have the bullets of their master, or what they say themselves', () => {
  const kind = (number: number) => record(3999, numbers(number));
  const looksOf = (letters: number, ...looks: number[]) =>
    Buffer.concat([numbers(letters), Buffer.alloc(2), Buffer.from(Uint16Array.from(looks).buffer)]);
  // With the other things that looks may tell: a sign, and two stops for tabs.
  const withBullet = [0x81, 0x10, 1, 0x2022, 2, 1, 0, 2, 0];
  const withoutBullet = [1, 0, 0];
  const master = container(1016, record(4003, Buffer.from([1, 0, 1, 0, 0, 0, 1, 0]), 1 << 4));
  const list = container(
    4080,
    record(1011, numbers(2, 0, 0, 0, 0)),
    kind(0),
    text('Moving'),
    kind(1),
    text('Boxes\vand tape\rBy the way'),
    record(4001, Buffer.concat([looksOf(15, 0, 0), looksOf(11, ...withoutBullet)])),
    kind(4),
    text('Books\rLamps\rThat is all'),
    record(4001, Buffer.concat([looksOf(12, ...withBullet), looksOf(12, ...withoutBullet)])),
    record(5003, Buffer.concat([record(4012, numbers(0x3000000, 0x30001))])),
    kind(1),
    text('Pack'),
  );
  const archive = CFB.utils.cfb_new();
  CFB.utils.cfb_add(archive, '/PowerPoint Document', Buffer.concat([master, container(1000, list)]));
  const [slide = []] = readPowerPoint97(CFB.write(archive, { type: 'buffer' })).sections;
  expect(slide.map((block) => block.kind !== 'table' && markedText(block))).toEqual([
    'Moving',
    '• Boxes',
    'and tape',
    'By the way',
    '• Books',
    '• Lamps',
    'That is all',
    'Pack',
  ]);
});

test('a presentation that was made to keep its readers busy is read in short time', () => {
  const looks = record(4001, Buffer.concat([numbers(0xffffffff), Buffer.alloc(8)]));
  const lines = 200_000;
  const list = container(
    4080,
    record(1011, numbers(2)),
    text('a\r'.repeat(lines)),
    Buffer.concat(Array<Buffer>(150_000).fill(looks)),
  );
  const archive = CFB.utils.cfb_new();
  CFB.utils.cfb_add(archive, '/PowerPoint Document', container(1000, list));
  expect(readPowerPoint97(CFB.write(archive, { type: 'buffer' })).sections[0]).toHaveLength(lines);
});
