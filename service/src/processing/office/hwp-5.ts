import { inflateRawSync } from 'node:zlib';
import { CFB } from '@e965/xlsx';
import type { Block } from '../markup-blocks.ts';
import type { Layout } from '../typesetting/typeset-pdf.ts';
import { UnreadableDocument } from '../unreadable-document.ts';
import { findHeadings } from './find-headings.ts';

const MAX_SECTION_BYTES = 100 * 1024 * 1024;

const tags = { paragraphText: 67, control: 71, list: 72 };
/** Page heads and feet, notes and comments are no part of the text. */
const ignoredControls = new Set(['head', 'foot', 'tcmt']);

interface DataRecord {
  tag: number;
  /** How deep it lies in others. */
  level: number;
  data: Buffer;
}

/** The binary documents of the Hangul word processor. */
export function readHwp5(bytes: Buffer): Layout {
  const archive = CFB.read(bytes, { type: 'buffer' });
  const contentOf = (path: string): Buffer | undefined => {
    const content = CFB.find(archive, path)?.content;
    return content && Buffer.from(content);
  };
  const flags = contentOf('/FileHeader')?.readUInt32LE(36);
  if (flags === undefined) throw new UnreadableDocument('DamagedFile');
  const [isPacked, isLocked] = [(flags & 1) !== 0, (flags & 0b110) !== 0];
  if (isLocked) throw new UnreadableDocument('PasswordProtected');

  const sections: Block[][] = [];
  for (let section = contentOf('/BodyText/Section0'); section; ) {
    const data = isPacked ? inflateRawSync(section, { maxOutputLength: MAX_SECTION_BYTES }) : section;
    sections.push(blocksOf(recordsIn(data)));
    section = contentOf(`/BodyText/Section${sections.length}`);
  }
  return { sections: findHeadings(sections), pageSize: 'A4' };
}

function* recordsIn(data: Buffer): Generator<DataRecord> {
  for (let position = 0; position + 4 <= data.length; ) {
    const head = data.readUInt32LE(position);
    position += 4;
    let size = head >>> 20;
    if (size === 0xfff) {
      size = data.readUInt32LE(position);
      position += 4;
    }
    yield { tag: head & 0x3ff, level: (head >>> 10) & 0x3ff, data: data.subarray(position, position + size) };
    position += size;
  }
}

function blocksOf(records: Iterable<DataRecord>): Block[] {
  const blocks: Block[] = [];
  /** The table, or the part that is left out, that the records lie in. */
  let outer: { level: number; rows?: string[][] } | undefined;
  let cell: { row: string[]; column: number } | undefined;

  for (const { tag, level, data } of records) {
    if (outer && level <= outer.level) [outer, cell] = [undefined, undefined];
    if (tag === tags.control && !outer) {
      const name = data.toString('latin1', 0, 4).split('').reverse().join('');
      if (ignoredControls.has(name)) outer = { level };
      if (name === 'tbl ') {
        outer = { level, rows: [] };
        blocks.push({ kind: 'table', rows: outer.rows ?? [] });
      }
    } else if (tag === tags.list && outer?.rows && level === outer.level + 1 && data.length >= 12) {
      const [column, row] = [data.readUInt16LE(8), data.readUInt16LE(10)];
      while (outer.rows.length <= row) outer.rows.push([]);
      cell = { row: outer.rows[row] ?? [], column };
    } else if (tag === tags.paragraphText) {
      const text = textOf(data);
      if (cell) {
        while (cell.row.length <= cell.column) cell.row.push('');
        cell.row[cell.column] = `${cell.row[cell.column]} ${text}`.trim();
      } else if (!outer && text) blocks.push({ kind: 'paragraph', text });
    }
  }
  return blocks;
}

/** Below 32 are signs that control; most of them take eight places. */
function textOf(data: Buffer): string {
  let text = '';
  for (let i = 0; i + 1 < data.length; i += 2) {
    const code = data.readUInt16LE(i);
    if (code >= 32) text += String.fromCharCode(code);
    else if (code === 0 || code === 10 || code === 13 || code >= 24) text += code === 24 ? '-' : ' ';
    else {
      if (code === 9) text += ' ';
      i += 14;
    }
  }
  return text.replace(/\s+/g, ' ').trim();
}
