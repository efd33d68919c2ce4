import { looksLikeHeading, splitParagraph } from '../paragraphs.ts';
import type { Passage } from '../types.ts';
import { joinWrappedLines } from '../wrapped-lines.ts';

export function readPlainText(text: string): Passage[] {
  const lines = text
    .split(/(?<=\n)/)
    .map((raw) => ({ raw, text: raw.trimEnd(), width: raw.trimEnd().length }));
  const isApart = (line: { text: string }, next: { text: string }) => !line.text || !next.text;
  let start = 0;
  return joinWrappedLines(lines, isApart).flatMap((group) => {
    const paragraph = group.map(({ raw }) => raw).join('');
    const passages = locatePieces(paragraph, start).map((passage) => ({
      ...passage,
      isHeading: looksLikeHeading(passage.text),
    }));
    start += Buffer.byteLength(paragraph);
    return passages;
  });
}

/** The sentences of a stretch that begins at this byte of the document. */
export function locatePieces(stretch: string, startByte: number): Passage[] {
  const bytesBefore = byteCounter(stretch);
  return splitParagraph(stretch).map(({ text, index }) => {
    const start_byte = startByte + bytesBefore(index);
    const range = { start_byte, end_byte: start_byte + Buffer.byteLength(text) };
    return { text, pageNumber: 1, place: { kind: 'text_range', range } };
  });
}

/** Tells how many bytes stand before a position; quick when positions are asked for in order. */
export function byteCounter(source: string): (position: number) => number {
  let [position, bytes] = [0, 0];
  return (next) => {
    if (next < position) [position, bytes] = [0, 0];
    bytes += Buffer.byteLength(source.slice(position, next));
    position = next;
    return bytes;
  };
}
