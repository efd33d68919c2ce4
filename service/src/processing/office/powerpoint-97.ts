import { CFB } from '@e965/xlsx';
import { type Block, BULLET, type TextBlock } from '../markup-blocks.ts';
import type { Layout } from '../typesetting/typeset-pdf.ts';
import { UnreadableDocument } from '../unreadable-document.ts';
import { hasMasterBullet, hasNumbers, paragraphLooks } from './lists/powerpoint-97-lists.ts';

const tags = {
  document: 1000,
  slideList: 4080,
  slidePlace: 1011,
  places: 6002,
  master: 1016,
  masterLooks: 4003,
  textKind: 3999,
  textLooks: 4001,
  /** What later versions of the program know of a shape. */
  addition: 5003,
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

  const groups: DataRecord[][] = [];
  for (const record of recordsIn(slides?.data ?? Buffer.alloc(0))) {
    if (record.tag === tags.slidePlace) {
      const place = places.get(record.data.readUInt32LE(0));
      const [slide] = place === undefined ? [] : recordsIn(stream.subarray(place));
      groups.push(slide ? [slide] : []);
    } else groups.at(-1)?.push(record);
  }
  const listKinds = findListKinds(records);
  return { sections: groups.map((group) => withTitle(textsIn(group, listKinds))), pageSize: 'slide' };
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

/** The kinds of texts that have bullets where they don't say otherwise. */
function findListKinds(records: readonly DataRecord[]): ReadonlySet<number> {
  const masters = records.filter(({ tag }) => tag === tags.master);
  const looks = masters
    .flatMap(({ data }) => [...recordsIn(data)])
    .filter(({ tag, instance, data }) => tag === tags.masterLooks && hasMasterBullet(instance, data));
  return new Set(looks.map(({ instance }) => instance));
}

function textsIn(records: Iterable<DataRecord>, listKinds: ReadonlySet<number>): TextBlock[] {
  const blocks: TextBlock[] = [];
  let isList = false;
  let isNumbered = false;
  /** The latest text, whose looks follow it. */
  let paragraphs: readonly Line[] = [];
  for (const { tag, data } of leavesIn(records)) {
    if (tag === tags.textKind) isList = listKinds.has(data[0] ?? 0);
    else if (tag === tags.addition) isNumbered ||= hasNumbers(data);
    else if (tag === tags.utf16Text || tag === tags.latinText) {
      const lines = linesIn(data.toString(tag === tags.utf16Text ? 'utf16le' : 'latin1'));
      for (const { block } of lines) if (block.text) blocks.push(block);
      // What the numbers are stands elsewhere: such lists have no marks.
      paragraphs = isNumbered ? [] : lines.filter(({ isParagraph }) => isParagraph);
      for (const { block } of paragraphs) setBullet(block, isList);
      isNumbered = false;
    } else if (tag === tags.textLooks) {
      let next = 0;
      for (const { end, hasBullet } of paragraphLooks(data)) {
        for (let item = paragraphs[next]; item && item.place < end; item = paragraphs[++next]) {
          if (hasBullet !== undefined) setBullet(item.block, hasBullet);
        }
        if (next === paragraphs.length) break;
      }
      // No others follow, unless to keep a reader busy.
      paragraphs = [];
    }
  }
  return blocks;
}

interface Line {
  block: TextBlock;
  /** Where it begins in its text. */
  place: number;
  /** Others go on with the paragraph before them. */
  isParagraph: boolean;
}

function linesIn(text: string): Line[] {
  let place = 0;
  let isParagraph = true;
  // Each with the sign that ends it.
  return text.split(/(?<=[\r\n\v])/).map((line) => {
    const found: Line = { block: { kind: 'paragraph', text: line.trim() }, place, isParagraph };
    place += line.length;
    isParagraph = !line.endsWith('\v');
    return found;
  });
}

function setBullet(block: TextBlock, hasBullet: boolean): void {
  if (hasBullet) block.mark = BULLET;
  else delete block.mark;
}

function* leavesIn(records: Iterable<DataRecord>): Generator<DataRecord> {
  for (const record of records) {
    if (record.isContainer) yield* leavesIn(recordsIn(record.data));
    else yield record;
  }
}

/** What stands first on a slide names it. */
function withTitle([first, ...others]: TextBlock[]): Block[] {
  return first ? [{ kind: 'heading', text: first.text }, ...others] : [];
}
