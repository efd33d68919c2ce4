/*
 * Reads a binary Hangul document, a compound file of streams, into sections of paragraphs and
 * tables. The flags are checked first, then the list marks are set up from the document's shapes,
 * and then the records of each section become blocks. The marks go on counting from section to
 * section, so sections have to be read in their order. Headings are looked for last, over all
 * sections together.
 */
import { inflateRawSync } from 'node:zlib';
import { CFB } from '@e965/xlsx';
import type { Block } from '../markup-blocks.ts';
import type { Layout } from '../typesetting/typeset-pdf.ts';
import { UnreadableDocument } from '../unreadable-document.ts';
import { findHeadings } from './find-headings.ts';
import { type DataRecord, recordsIn } from './hwp-5-records.ts';
import type { HangulMarks } from './lists/hangul-lists.ts';
import { readHwp5Marks } from './lists/hwp-5-lists.ts';

/**
 * Holds for each packed stream: unpacking throws beyond it instead of filling the memory.
 */
const MAX_SECTION_BYTES = 100 * 1024 * 1024;

const tags = { paragraph: 66, paragraphText: 67, control: 71, list: 72 };
/** Page heads and feet, notes and comments are no part of the text. */
const ignoredControls = new Set(['head', 'foot', 'tcmt']);

/** The binary documents of the Hangul word processor. */
export function readHwp5(bytes: Buffer): Layout {
  const archive = CFB.read(bytes, { type: 'buffer' });
  const contentOf = (path: string): Buffer | undefined => {
    const content = CFB.find(archive, path)?.content;
    return content && Buffer.from(content);
  };
  const flags = contentOf('/FileHeader')?.readUInt32LE(36);
  if (flags === undefined) throw new UnreadableDocument('DamagedFile');
  // Bit 0 means packed, and bit 1 or 2 means locked: 0b001 is read, 0b010 is refused.
  const [isPacked, isLocked] = [(flags & 1) !== 0, (flags & 0b110) !== 0];
  if (isLocked) throw new UnreadableDocument('PasswordProtected');

  const unpacked = (data: Buffer) =>
    isPacked ? inflateRawSync(data, { maxOutputLength: MAX_SECTION_BYTES }) : data;
  const looks = contentOf('/DocInfo');
  const marks = readHwp5Marks(looks ? recordsIn(unpacked(looks)) : []);
  const sections: Block[][] = [];
  // Sections are numbered from 0 without gaps. After the first one the length is 1, which asks for
  // Section1, and the first that isn't there ends the loop.
  for (let section = contentOf('/BodyText/Section0'); section; ) {
    sections.push(blocksOf(recordsIn(unpacked(section)), marks));
    section = contentOf(`/BodyText/Section${sections.length}`);
  }
  return { sections: findHeadings(sections), pageSize: 'A4' };
}

function blocksOf(records: Iterable<DataRecord>, marks: HangulMarks): Block[] {
  const blocks: Block[] = [];
  /** The table, or the part that is left out, that the records lie in. */
  let outer: { level: number; rows?: string[][] } | undefined;
  let cell: { row: string[]; column: number } | undefined;
  let mark: string | undefined;

  for (const { tag, level, data } of records) {
    // A record no deeper than the control ends it. This comes first, so that the same record can
    // begin the next table or paragraph.
    if (outer && level <= outer.level) [outer, cell] = [undefined, undefined];
    if (tag === tags.control && !outer) {
      // The name is stored back to front: " lbt" is "tbl ".
      const name = data.toString('latin1', 0, 4).split('').reverse().join('');
      if (name === 'secd' && data.length >= 20) marks.outline = `${data.readUInt16LE(18)}`;
      if (ignoredControls.has(name)) outer = { level };
      if (name === 'tbl ') {
        outer = { level, rows: [] };
        // The block shares its rows with the open table, so cells that are read later still get
        // into it.
        blocks.push({ kind: 'table', rows: outer.rows ?? [] });
      }
    } else if (tag === tags.list && outer?.rows && level === outer.level + 1 && data.length >= 12) {
      const [column, row] = [data.readUInt16LE(8), data.readUInt16LE(10)];
      // A cell in row 2 of an empty table first adds rows 0, 1 and 2.
      while (outer.rows.length <= row) outer.rows.push([]);
      cell = { row: outer.rows[row] ?? [], column };
    } else if (tag === tags.paragraph && !outer) {
      // Asking for a mark raises the count, so it is done once for each paragraph, before its text
      // comes.
      mark = data.length >= 10 ? marks.markOf(`${data.readUInt16LE(8)}`) : undefined;
    } else if (tag === tags.paragraphText) {
      const text = textOf(data);
      if (cell) {
        // Columns that were passed over become empty strings, so column 2 of a new row gives two
        // of them before the text. Further paragraphs of the cell are joined with a space.
        while (cell.row.length <= cell.column) cell.row.push('');
        cell.row[cell.column] = `${cell.row[cell.column]} ${text}`.trim();
      } else if (!outer && text) blocks.push({ kind: 'paragraph', text, ...(mark && { mark }) });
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
      // With the loop's own step of 2 this passes over 16 bytes, the eight places of the sign.
      i += 14;
    }
  }
  return text.replace(/\s+/g, ' ').trim();
}
