import type { Nodes } from 'mdast';
import { toString as textOf } from 'mdast-util-to-string';
import remarkGfm from 'remark-gfm';
import remarkParse from 'remark-parse';
import { unified } from 'unified';
import { BULLET } from '../markup-blocks.ts';
import { readOutRows } from '../table-rows.ts';
import type { Passage } from '../types.ts';
import { byteCounter, locatePieces } from './plain-text.ts';

const parser = unified().use(remarkParse).use(remarkGfm);

export function readMarkdown(markedSource: string): Passage[] {
  // The parser does not count a byte order mark, and ranges do.
  const source = markedSource.replace(/^\ufeff/, '');
  const markBytes = Buffer.byteLength(markedSource) - Buffer.byteLength(source);
  const bytesBefore = byteCounter(source);
  const startOf = (position: number) => markBytes + bytesBefore(position);

  function read(node: Nodes): Passage[] {
    const [start, end] = [node.position?.start.offset ?? 0, node.position?.end.offset ?? 0];
    if (node.type === 'table') {
      const rows = node.children.map((row) => row.children.map((cell) => textOf(cell)));
      return readOutRows(rows).map(({ index, ...row }) => {
        const { position } = node.children[index] ?? node;
        const range = {
          start_byte: startOf(position?.start.offset ?? start),
          end_byte: startOf(position?.end.offset ?? end),
        };
        return { ...row, pageNumber: 1, place: { kind: 'text_range', range } };
      });
    }
    if (node.type === 'paragraph' || node.type === 'heading' || node.type === 'code') {
      return locatePieces(source.slice(start, end), startOf(start)).map((passage) => ({
        ...passage,
        isHeading: node.type === 'heading',
        text: node.type === 'code' ? passage.text : withoutMarks(passage.text),
      }));
    }
    if (node.type === 'list') {
      return node.children.flatMap((item, i) => {
        const [first, ...others] = read(item);
        const mark = node.ordered ? `${(node.start ?? 1) + i}.` : BULLET;
        return first ? [{ mark, ...first }, ...others] : [];
      });
    }
    return 'children' in node ? node.children.flatMap(read) : [];
  }

  return read(parser.parse(source)).filter(({ text }) => text);
}

function withoutMarks(text: string): string {
  return /[\\`*_[\]~<&#]/.test(text) ? textOf(parser.parse(text)).trim() : text;
}
