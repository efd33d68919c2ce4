import { Parser } from 'htmlparser2';
import { layOutCells, type MarkedCell } from './table-cells.ts';
import { UnreadableDocument } from './unreadable-document.ts';

export type Block = TextBlock | { kind: 'table'; rows: string[][] };

export interface TextBlock {
  kind: 'heading' | 'paragraph';
  text: string;
  /** Of an item of a list: a bullet or its number. */
  mark?: string;
}

export const BULLET = '•';

/** As it stands on a page that has no lists of its own. */
export function markedText({ mark, text }: Pick<TextBlock, 'mark' | 'text'>): string {
  return mark ? `${mark} ${text}` : text;
}

/** How a format marks up its text. Names are without their namespace's prefix. */
export interface Dialect {
  isXml: boolean;
  /** The elements that hold text; all, when there are none. */
  text?: string;
  /** What begins and ends a line of its own. */
  paragraphs: ReadonlySet<string>;
  table: string;
  row: string;
  cells: ReadonlySet<string>;
  /** What the element says of the cell that it is or stands in: how far it reaches. */
  reachOf?(name: string, attributes: Record<string, string>): Partial<Omit<MarkedCell, 'text'>> | undefined;
  /** What stands for white space. */
  spaces: ReadonlySet<string>;
  /** Left out with all that is in them. */
  ignored: ReadonlySet<string>;
  /** The text of a note that the element refers to. */
  noteOf?(name: string, attributes: Record<string, string>): string | undefined;
  /** The elements that are lists, and whether these are numbered. Their items are called "li". */
  lists?: ReadonlyMap<string, boolean>;
  /** The mark of the list's item that the element makes of its paragraph. */
  markOf?(name: string, attributes: Record<string, string>): string | undefined;
  /** Told of the end of each element. */
  leave?(name: string): void;
  /** Whether the element makes a heading of the paragraph that it stands in or before. */
  isHeading(name: string, attributes: Record<string, string>): boolean;
}

const MAX_DEPTH = 5000;

/** No writer nests elements so deeply, and the parser takes time by the square of it. */
export function checkDepth(depth: number): void {
  if (depth > MAX_DEPTH) throw new UnreadableDocument('DocumentTooLarge');
}

/** The text of a marked-up document as headings, paragraphs and tables. Tables in tables are text of their cell. */
export function readMarkup(source: string, dialect: Dialect): Block[] {
  const blocks: Block[] = [];
  let text = '';
  let depth = 0;
  let isHeading = false;
  /** Whether a line of a cell has begun. */
  let isLineOpen = false;
  let mark: string | undefined;
  const lists: { isNumbered: boolean; count: number }[] = [];
  let ignoredDepth = 0;
  let textDepth = 0;
  let tableDepth = 0;
  let rows: MarkedCell[][] = [];
  let cell: MarkedCell | undefined;
  let noteCount = 0;
  let notes: Block[] = [];

  /** Notes follow what refers to them. */
  function add(block: Block): void {
    blocks.push(block, ...notes);
    notes = [];
  }

  function endParagraph(): void {
    if (tableDepth > 0) {
      text += '\n';
      isLineOpen = false;
      return;
    }
    const line = text.replace(/\s+/g, ' ').trim();
    if (line) {
      add({ kind: isHeading ? 'heading' : 'paragraph', text: line, ...(mark && { mark }) });
      mark = undefined;
    }
    text = '';
  }

  const parser = new Parser(
    {
      onopentag(fullName, attributes) {
        checkDepth(++depth);
        const name = localName(fullName);
        if (ignoredDepth > 0 || dialect.ignored.has(name)) ignoredDepth++;
        if (ignoredDepth > 0) return;
        if (name === dialect.text) textDepth++;
        if (dialect.paragraphs.has(name) && (tableDepth === 0 || isLineOpen)) endParagraph();
        if (dialect.isHeading(name, attributes)) isHeading = true;
        const isNumbered = dialect.lists?.get(name);
        if (isNumbered !== undefined) lists.push({ isNumbered, count: 0 });
        const list = name === 'li' && lists.at(-1);
        if (list) mark = list.isNumbered ? `${++list.count}.` : BULLET;
        mark = dialect.markOf?.(name, attributes) ?? mark;
        if (dialect.spaces.has(name)) text += tableDepth > 0 && /^(br|line-?break)$/i.test(name) ? '\n' : ' ';
        const note = dialect.noteOf?.(name, attributes);
        if (note) {
          const mark = raised(++noteCount);
          text += mark;
          notes.push({ kind: 'paragraph', text: `${mark} ${note}` });
        }
        if (name === dialect.table) {
          if (tableDepth === 0) {
            endParagraph();
            rows = [];
          }
          tableDepth++;
        }
        if (tableDepth !== 1) return;
        if (name === dialect.row) rows.push([]);
        if (dialect.cells.has(name)) {
          text = '';
          isLineOpen = false;
          cell = { text: '', columns: 1, rows: 1, isContinued: false };
          rows.at(-1)?.push(cell);
        }
        if (cell) Object.assign(cell, dialect.reachOf?.(name, attributes));
      },
      ontext(data) {
        // How the source breaks its lines says nothing about those of a cell.
        const shown = tableDepth > 0 ? data.replaceAll('\n', ' ') : data;
        if (ignoredDepth > 0 || (dialect.text && textDepth === 0)) return;
        text += shown;
        if (shown.trim()) isLineOpen = true;
      },
      onclosetag(fullName) {
        depth--;
        const name = localName(fullName);
        if (ignoredDepth > 0) {
          ignoredDepth--;
          return;
        }
        dialect.leave?.(name);
        if (name === dialect.text) textDepth--;
        if (dialect.lists?.has(name)) lists.pop();
        if (tableDepth === 1 && dialect.cells.has(name)) {
          if (cell) cell.text = text;
          cell = undefined;
          text = '';
        }
        if (name === dialect.table && --tableDepth === 0) {
          add({ kind: 'table', rows: layOutCells(rows) });
          text = '';
        }
        if (dialect.paragraphs.has(name)) {
          endParagraph();
          isHeading = false;
          if (!dialect.lists || name === 'li') mark = undefined;
        }
      },
    },
    { xmlMode: dialect.isXml, decodeEntities: true },
  );
  parser.end(source);
  endParagraph();
  return blocks;
}

function raised(number: number): string {
  return String(number).replace(/\d/g, (digit) => '⁰¹²³⁴⁵⁶⁷⁸⁹'[Number(digit)] ?? '');
}

function localName(name: string): string {
  return name.slice(name.indexOf(':') + 1);
}
