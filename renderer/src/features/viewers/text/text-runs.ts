import type { TextRange } from '#shared/service-api/conversations.ts';
import { byteRangesToCodeUnitRanges } from '../../markdown/text-ranges.ts';

export interface TextRun {
  text: string;
  isCited: boolean;
}

/** Lines that the browser lays out together, and skips while they are out of view. */
const BLOCK_LENGTH = 10_000;

/** Splits a text into blocks of lines, and these into cited and other runs. */
export function renderTextWithHighlights(text: string, ranges: readonly TextRange[]): TextRun[][] {
  const cuts = byteRangesToCodeUnitRanges(text, ranges).flatMap(({ start, end }) => [
    { at: start, depth: 1 },
    { at: end, depth: -1 },
  ]);
  cuts.sort((a, b) => a.at - b.at);

  let depth = 0;
  let next = 0;
  return blocksOf(text).map(({ start, end }) => {
    const runs: TextRun[] = [];
    let position = start;
    const add = (to: number) => {
      const run = { text: text.slice(position, to), isCited: depth > 0 };
      const last = runs.at(-1);
      if (last?.isCited === run.isCited) last.text += run.text;
      else if (run.text) runs.push(run);
      position = to;
    };
    for (let cut = cuts[next]; cut && cut.at <= end; cut = cuts[++next]) {
      add(cut.at);
      depth += cut.depth;
    }
    add(end);
    return runs;
  });
}

/** Removes the line break between two blocks, since they are block elements. */
function blocksOf(text: string): { start: number; end: number }[] {
  const blocks: { start: number; end: number }[] = [];
  let start = 0;
  while (start + BLOCK_LENGTH < text.length) {
    const rest = text.slice(start + BLOCK_LENGTH, start + 2 * BLOCK_LENGTH);
    const lineBreak = rest.indexOf('\n');
    if (lineBreak === -1 && start + 2 * BLOCK_LENGTH >= text.length) break;
    // A very long line is split, between two words if possible.
    let end = start + BLOCK_LENGTH + (lineBreak === -1 ? rest.lastIndexOf(' ') + 1 : lineBreak);
    if ((text.codePointAt(end - 1) ?? 0) > 0xffff) end++;
    blocks.push({ start, end });
    start = lineBreak === -1 ? end : end + 1;
  }
  blocks.push({ start, end: text.length });
  return blocks;
}
