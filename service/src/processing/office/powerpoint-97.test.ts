import { CFB } from '@e965/xlsx';
import { expect, test } from 'vitest';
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
