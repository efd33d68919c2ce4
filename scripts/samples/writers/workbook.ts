import { type BookType, utils, write } from '@e965/xlsx';
import { blocksOf } from '../blocks.ts';

/** A sheet for every table, named by the heading before it. */
export function writeWorkbook(markdown: string, bookType: BookType): Buffer {
  const workbook = utils.book_new();
  let name = 'Sheet1';
  for (const block of blocksOf(markdown)) {
    if (block.kind === 'heading') name = block.text;
    if (block.kind !== 'table') continue;
    const sheet = utils.aoa_to_sheet(block.rows.map((cells) => cells.map(toValue)));
    sheet['!cols'] = block.rows[0]?.map(() => ({ wch: 18 }));
    utils.book_append_sheet(workbook, sheet, name);
  }
  return write(workbook, { type: 'buffer', bookType, compression: true });
}

function toValue(text: string): string | number {
  return /^\d+(\.\d+)?$/.test(text) ? Number(text) : text;
}
