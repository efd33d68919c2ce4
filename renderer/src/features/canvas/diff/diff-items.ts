import i18next from 'i18next';
import type { TimeSlices } from '#shared/async/time-slices.ts';
import { isBlock } from '../model/flatten-cells.ts';
import { canonicalizeCanvasHtml } from '../model/html.ts';

export type DiffTag = 'h1' | 'h2' | 'h3' | 'blockquote' | 'pre' | 'li' | 'p';

export interface DiffBlock {
  type: 'block';
  id: string;
  nid: string | null;
  tagName: DiffTag;
  /** The number of an item in a numbered list. */
  number: number | null;
  text: string;
}

export interface DiffTableCell {
  text: string;
  rowSpan: number;
  colSpan: number;
}

export interface DiffTable {
  type: 'table';
  id: string;
  nid: string | null;
  rows: readonly (readonly DiffTableCell[])[];
}

export type CanvasDiffItem = DiffBlock | DiffTable;

const blockTags: Readonly<Record<string, DiffTag>> = {
  H1: 'h1',
  H2: 'h2',
  H3: 'h3',
  H4: 'p',
  H5: 'p',
  H6: 'p',
  P: 'p',
  LI: 'li',
  BLOCKQUOTE: 'blockquote',
  PRE: 'pre',
};

/** The number of top-level elements that are read at a time. */
const CHUNK = 40;

/** Reads the blocks and tables of a version with their texts. Formatting doesn't count in comparisons. */
export async function extractDiffItems(html: string, slices: TimeSlices): Promise<CanvasDiffItem[]> {
  const { body } = parse(html);
  const nodes = [...body.childNodes];
  const items: CanvasDiffItem[] = [];
  for (let start = 0; start < nodes.length; start += CHUNK) {
    if (slices.isOver) await slices.next();
    const chunk = document.createElement('div');
    chunk.append(...nodes.slice(start, start + CHUNK));
    addItems(parse(canonicalizeCanvasHtml(chunk.innerHTML)).body, items);
  }
  if (items.length > 0) return items;
  const text = normalizeDiffText(elementDiffText(parse(canonicalizeCanvasHtml(html)).body));
  return text ? [{ type: 'block', id: 'fallback:0', nid: null, tagName: 'p', number: null, text }] : [];
}

function parse(html: string): Document {
  return new DOMParser().parseFromString(html, 'text/html');
}

function addItems(parent: Element, items: CanvasDiffItem[]): void {
  const addBlock = (
    element: Element,
    kind: string,
    tagName: DiffTag,
    text: string,
    number: number | null = null,
  ) => {
    if (!text) return;
    const nid = kind === 'image' ? null : nodeIdOf(element);
    const id = nid ? `nid:${nid}` : `${kind}:${items.length}`;
    items.push({ type: 'block', id, nid, tagName, number, text });
  };
  for (const [index, element] of Array.from(parent.children).entries()) {
    const tagName = blockTags[element.tagName];
    if (element instanceof HTMLTableElement) {
      const nid = nodeIdOf(element);
      const rows = rowsOf(element);
      const id = nid ? `nid:${nid}` : `table:${items.length}`;
      if (rows.length > 0) items.push({ type: 'table', id, nid, rows });
    } else if (tagName) {
      const number = parent instanceof HTMLOListElement ? parent.start + index : null;
      const text = normalizeDiffText(elementDiffText(element));
      addBlock(element, element.tagName.toLowerCase(), tagName, text, number);
    } else if (element instanceof HTMLImageElement) {
      addBlock(element, 'image', 'p', describeImageForDiff(element));
    } else addItems(element, items);
  }
}

function nodeIdOf(element: Element): string | null {
  return element.getAttribute('data-nid')?.trim() || null;
}

/** Leaves out rows without any text. */
function rowsOf(table: HTMLTableElement): DiffTableCell[][] {
  return Array.from(table.querySelectorAll('tr'), (row) =>
    Array.from(row.querySelectorAll<HTMLTableCellElement>('th, td'), (cell) => ({
      text: normalizeDiffText(elementDiffText(cell)),
      rowSpan: cell.rowSpan || 1,
      colSpan: cell.colSpan || 1,
    })),
  ).filter((row) => row.some(({ text }) => text !== ''));
}

/** Each block begins a new line, such as an item of a nested list. */
function elementDiffText(element: Element): string {
  let text = '';
  for (const node of element.childNodes) {
    if (isBlock(node) && text !== '' && !text.endsWith('\n')) text += '\n';
    if (node instanceof Text) text += node.data;
    else if (node instanceof HTMLBRElement) text += '\n';
    else if (node instanceof HTMLImageElement) text += describeImageForDiff(node);
    else if (node instanceof Element) text += elementDiffText(node);
  }
  return text;
}

/** Repeated spaces and those at the ends of lines don't count as differences, but empty lines do. */
function normalizeDiffText(text: string): string {
  return text
    .replaceAll('\u00a0', ' ')
    .replace(/\r\n?/g, '\n')
    .split('\n')
    .map((line) => line.replace(/[ \t\f\v]+/g, ' ').trim())
    .join('\n')
    .trim();
}

/** Describes a picture by its alternative text, its size and a hash of its address, so that a replaced one differs. */
function describeImageForDiff(image: HTMLImageElement): string {
  const size = [image.getAttribute('width'), image.getAttribute('height')].filter(Boolean).join('×');
  const id = hash(image.getAttribute('src') ?? '').toString(16);
  return i18next.t('common:canvas.imageDiffLabel', { alt: image.getAttribute('alt') ?? '', size, id });
}

/** 32-bit FNV-1a over UTF-16 code units. */
function hash(text: string): number {
  let value = 2_166_136_261;
  for (let index = 0; index < text.length; index += 1) {
    value = Math.imul(value ^ text.charCodeAt(index), 16_777_619);
  }
  return value >>> 0;
}
