import type { Block } from '../../../processing/markup-blocks.ts';

/** Holds a text of a file: that of a paragraph, a heading or a cell. */
export interface TextHolder {
  readonly block: Block;
  /** Of a cell. */
  readonly row?: string[];
  /** Of a cell: what the first row of its table has in its column. */
  readonly heading?: string;
  text: string;
}

/** A text of a file, or a part of it. */
export interface Piece {
  holder: TextHolder;
  start: number;
  end: number;
}

export function holdersIn(block: Block): TextHolder[] {
  if (block.kind === 'table') {
    return block.rows.flatMap((row) => row.map((_, column) => cellIn(block, row, column)));
  }
  return [
    {
      block,
      get text() {
        return block.text;
      },
      set text(text) {
        block.text = text;
      },
    },
  ];
}

export function cellIn(block: Block, row: string[], column: number): TextHolder {
  return {
    block,
    row,
    heading: block.kind === 'table' ? block.rows[0]?.[column] : undefined,
    get text() {
      return row[column] ?? '';
    },
    set text(text) {
      row[column] = text;
    },
  };
}

export const wholeOf = (holder: TextHolder): Piece => ({ holder, start: 0, end: holder.text.length });

export const textOf = ({ holder, start, end }: Piece): string => holder.text.slice(start, end);

export function isWhole({ holder, start, end }: Piece): boolean {
  return holder.text.slice(0, start).trim() === '' && holder.text.slice(end).trim() === '';
}

export function writePiece({ holder, start, end }: Piece, text: string): void {
  holder.text = holder.text.slice(0, start) + text + holder.text.slice(end);
}
