import { readQuantity } from '../../answers/tables/quantity.ts';
import type { Block } from '../../processing/markup-blocks.ts';

const columnNames = { ko: ['항목', '내용'], en: ['Subject', 'Text'] };

/** The content as one table: the tables in it or else, row by row, its paragraphs with the heading above. */
export function toTable(blocks: readonly Block[]): string[][] {
  const rows = blocks.flatMap((block) => (block.kind === 'table' ? block.rows : []));
  if (rows.length > 0) {
    const width = widthOf(rows);
    return rows.map((cells) => Array.from({ length: width }, (_, column) => cells[column] ?? ''));
  }
  let heading = '';
  const texts = blocks.flatMap((block) => {
    if (block.kind === 'heading') heading = block.text;
    return block.kind === 'paragraph' ? [[heading, block.text]] : [];
  });
  const isKorean = /\p{Script=Hangul}/u.test(texts.flat().join(' '));
  return [columnNames[isKorean ? 'ko' : 'en'], ...texts];
}

export function widthOf(rows: readonly (readonly string[])[]): number {
  return rows.reduce((most, { length }) => Math.max(most, length), 0);
}

/** The number that a cell states, with its currency or unit; undefined for any other text. */
export function toNumber(cell = ''): number | undefined {
  return readQuantity(cell)?.value;
}
