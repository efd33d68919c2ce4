import { CFB } from '@e965/xlsx';
import type { Block } from '../markup-blocks.ts';
import type { Layout } from '../typesetting/typeset-pdf.ts';
import { UnreadableDocument } from '../unreadable-document.ts';

const tags = {
  document: 1000,
  slideList: 4080,
  slidePlace: 1011,
  places: 6002,
  utf16Text: 4000,
  latinText: 4008,
};

interface DataRecord {
  tag: number;
  /** Tells records with the same tag apart. */
  instance: number;
  /** Whether it consists of records. */
  isContainer: boolean;
  data: Buffer;
}

/** The binary presentations of older programs. */
export function readPowerPoint97(bytes: Buffer): Layout {
  const content = CFB.find(CFB.read(bytes, { type: 'buffer' }), '/PowerPoint Document')?.content;
  if (!content) throw new UnreadableDocument('DamagedFile');
  const stream = Buffer.from(content);
  const records = [...recordsIn(stream)];
  // A program may have appended what changed: the last of a kind holds.
  const places = new Map(
    records.filter(({ tag }) => tag === tags.places).flatMap(({ data }) => placesIn(data)),
  );
  const document = records.findLast(({ tag }) => tag === tags.document);
  const slides = [...recordsIn(document?.data ?? Buffer.alloc(0))].find(
    ({ tag, instance }) => tag === tags.slideList && instance === 0,
  );

  const sections: Block[][] = [];
  for (const record of recordsIn(slides?.data ?? Buffer.alloc(0))) {
    if (record.tag === tags.slidePlace) {
      const place = places.get(record.data.readUInt32LE(0));
      const [slide] = place === undefined ? [] : recordsIn(stream.subarray(place));
      sections.push(slide ? textsIn(slide) : []);
    } else sections.at(-1)?.push(...textsIn(record));
  }
  return { sections: sections.map(withTitle), pageSize: 'slide' };
}

function* recordsIn(data: Buffer): Generator<DataRecord> {
  for (let position = 0; position + 8 <= data.length; ) {
    const version = data.readUInt16LE(position);
    const end = position + 8 + data.readUInt32LE(position + 4);
    yield {
      tag: data.readUInt16LE(position + 2),
      instance: version >>> 4,
      isContainer: (version & 15) === 15,
      data: data.subarray(position + 8, end),
    };
    position = end;
  }
}

/** Where in the stream the numbered parts begin: runs of offsets, each after its first number and its length. */
function placesIn(data: Buffer): [number, number][] {
  const places: [number, number][] = [];
  for (let position = 0; position + 4 <= data.length; ) {
    const run = data.readUInt32LE(position);
    position += 4;
    for (let i = 0; i < run >>> 20 && position + 4 <= data.length; i++, position += 4) {
      places.push([(run & 0xfffff) + i, data.readUInt32LE(position)]);
    }
  }
  return places;
}

function textsIn({ tag, isContainer, data }: DataRecord): Block[] {
  if (isContainer) return [...recordsIn(data)].flatMap(textsIn);
  if (tag !== tags.utf16Text && tag !== tags.latinText) return [];
  const lines = data.toString(tag === tags.utf16Text ? 'utf16le' : 'latin1').split(/[\r\n\v]/);
  return lines.flatMap((line) => (line.trim() ? [{ kind: 'paragraph', text: line.trim() }] : []));
}

/** What stands first on a slide names it. */
function withTitle([first, ...others]: Block[]): Block[] {
  return first?.kind === 'paragraph' ? [{ ...first, kind: 'heading' }, ...others] : [];
}
