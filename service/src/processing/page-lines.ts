import { looksLikeHeading, splitParagraph } from './paragraphs.ts';
import { readOutRows } from './table-rows.ts';
import type { Passage } from './types.ts';
import { joinWrappedLines, widest } from './wrapped-lines.ts';

interface Box {
  x: number;
  /** From the top of the page. */
  y: number;
  width: number;
  height: number;
}

/** A word, or a stretch of words, as it was put on the page. */
export interface PlacedText extends Box {
  text: string;
}

export interface PageLine extends PlacedText {
  /** Parts with wide gaps between them, as in the columns of a table. */
  cells: string[];
}

export interface PageStatement extends Pick<Passage, 'text' | 'quotes' | 'isHeading'> {
  /** The lines that it stands on. */
  boxes: Box[];
}

/** Finds the sentences and the rows of tables on a page whose lines come in reading order. */
export function readLines(lines: readonly PageLine[]): PageStatement[] {
  const runs: PageLine[][] = [];
  for (const line of lines) {
    const run = runs.at(-1);
    if (run?.[0]?.cells.length === line.cells.length) run.push(line);
    else runs.push([line]);
  }
  return runs.flatMap((run) => ((run[0]?.cells.length ?? 0) > 1 ? readTable(run) : readProse(run)));
}

function readTable(lines: PageLine[]): PageStatement[] {
  return readOutRows(lines.map(({ cells }) => cells)).map(({ index, ...row }) => ({
    ...row,
    boxes: lines.slice(index, index + 1),
  }));
}

function readProse(lines: PageLine[]): PageStatement[] {
  const fullWidth = widest(lines);
  return joinWrappedLines(lines, isApart).flatMap((group) => {
    let paragraph = '';
    const ends = group.map((line, i) => {
      const next = group[i + 1];
      paragraph += line.text + (next && !isTornWord(line, next, fullWidth) ? ' ' : '');
      return paragraph.length;
    });
    return splitParagraph(paragraph).map(({ text, index }) => {
      const first = ends.findIndex((end) => end > index);
      const last = ends.findIndex((end) => end >= index + text.length);
      return { text, isHeading: looksLikeHeading(text), boxes: group.slice(first, last + 1) };
    });
  });
}

/** Another size or a gap sets a new paragraph off. */
function isApart(line: PageLine, next: PageLine): boolean {
  const distance = next.y - line.y;
  return (
    Math.abs(next.height - line.height) > line.height * 0.15 || distance <= 0 || distance > line.height * 2.2
  );
}

/** Korean may be broken between any two syllables; then the line is full to the last of them. */
function isTornWord(line: PageLine, next: PageLine, fullWidth: number): boolean {
  const isHangul = /\p{Script=Hangul}$/u.test(line.text) && /^\p{Script=Hangul}/u.test(next.text);
  return isHangul && fullWidth - line.width < line.height;
}

/** Puts the words of a page together to lines. */
export function findLines(words: readonly PlacedText[]): PageLine[] {
  const lines: PageLine[] = [];
  for (const word of words) {
    if (!word.text.trim()) continue;
    const line = lines.at(-1);
    const gap = line ? word.x - (line.x + line.width) : 0;
    if (!line || Math.abs(word.y - line.y) > line.height / 2 || gap < -line.height) {
      lines.push({ ...word, text: word.text.trim(), cells: [word.text.trim()] });
    } else append(line, word, gap);
  }
  return lines;
}

function append(line: PageLine, word: PlacedText, gap: number): void {
  const space = gap > line.height * 0.15 || /^\s/.test(word.text) ? ' ' : '';
  const text = word.text.trim();
  line.text += space + text;
  if (gap > line.height * 1.5) line.cells.push(text);
  else line.cells.push(`${line.cells.pop() ?? ''}${space}${text}`);
  line.width = word.x + word.width - line.x;
  line.height = Math.max(line.height, word.height);
}
