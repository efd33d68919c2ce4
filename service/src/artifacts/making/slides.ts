/*
 * Divides blocks into slides by an estimate of their height. layOutSlides groups them by heading,
 * turns texts into items and tables into parts, and fills slides until the room is used up. The
 * result is a flat list again, in which each heading starts a slide, so slidesOf can recover the
 * slides from it.
 */
import { sentencesIn } from '../../canvases/revising/sentences.ts';
import { type Block, BULLET } from '../../processing/markup-blocks.ts';
import { widthOf } from './table.ts';

/** Room below the title of a slide, in points. */
const ROOM = { width: 630, height: 250 };
const LINE = 17;
const GAP = 7;
const LETTER = { wide: 14, narrow: 8 };

/** Each slide begins with its title. */
export function slidesOf(blocks: readonly Block[]): Block[][] {
  const slides: Block[][] = [];
  for (const block of blocks) {
    // Blocks before the first heading form a slide without a title.
    const slide = slides.at(-1);
    if (slide && block.kind !== 'heading') slide.push(block);
    else slides.push([block]);
  }
  return slides;
}

/** Lists each sentence by itself, and continues on a further slide what has no room. Leaves slides that fit alone. */
export function layOutSlides(blocks: readonly Block[]): Block[] {
  return slidesOf(blocks).flatMap(([title, ...others]) => {
    const first = title?.kind === 'heading' ? title : undefined;
    const content = (first || !title ? others : [title, ...others]).flatMap(toItems);
    const slides: Block[][] = [[]];
    let height = 0;
    for (const item of content) {
      const itemHeight = heightOf(item);
      // An item taller than a slide still gets one; without the check for 0 an empty slide would
      // come before it.
      if (height > 0 && height + itemHeight > ROOM.height) {
        slides.push([]);
        height = 0;
      }
      slides.at(-1)?.push(item);
      height += itemHeight;
    }
    return slides.flatMap((slide) => [...(first ? [{ ...first }] : []), ...slide]);
  });
}

function toItems(block: Block): Block[] {
  if (block.kind === 'table') return splitTable(block.rows);
  const { mark } = block;
  // An item that has a mark is not split again, so a second layout gives the same slides.
  if (mark) return [block];
  return sentencesIn(block.text).map(({ text }) => ({ kind: 'paragraph', text: text.trim(), mark: BULLET }));
}

/** Each part has the heading of the table. */
function splitTable([heading = [], ...rows]: readonly string[][]): Block[] {
  const parts = [[heading]];
  for (const row of rows) {
    const part = parts.at(-1) as string[][];
    // The first row is taken even if it is too tall, or a part would have only the heading. With
    // rows of one line, 24 points each, a part holds 10 rows with its heading.
    if (part.length === 1 || heightOf({ kind: 'table', rows: [...part, row] }) <= ROOM.height) part.push(row);
    else parts.push([[...heading], row]);
  }
  return parts.map((part) => ({ kind: 'table', rows: part }));
}

function heightOf(block: Block): number {
  // 100 narrow letters need 800 points, so 2 lines and a height of 41.
  if (block.kind !== 'table') return linesOf(block.text, ROOM.width) * LINE + GAP;
  const columns = Math.max(widthOf(block.rows), 1);
  const heights = block.rows.map(
    (cells) => Math.max(1, ...cells.map((cell) => linesOf(cell, ROOM.width / columns - GAP))) * LINE + GAP,
  );
  return heights.reduce((sum, height) => sum + height, 0);
}

function linesOf(text: string, width: number): number {
  const wide = text.match(/[\u1100-\uffdc]/g)?.length ?? 0;
  return Math.ceil((wide * LETTER.wide + (text.length - wide) * LETTER.narrow) / width);
}
