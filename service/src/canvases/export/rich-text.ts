import { type ChildNode, type Element, isTag, isText } from 'domhandler';
import { DomUtils } from 'htmlparser2';
import { gridOf, parseBlocks } from '../document/canvas-document.ts';

/** The formatting of a piece of text. */
export interface Marks {
  isBold?: boolean;
  isItalic?: boolean;
  isStruck?: boolean;
  isCode?: boolean;
  link?: string;
}

export type Inline = ({ kind: 'text'; text: string } & Marks) | { kind: 'break' } | Picture;

export interface Picture {
  kind: 'picture';
  name: string;
  source: string;
  /** Only for pictures that are stored in the canvas. Others are on the web. */
  bytes?: Buffer;
  /** In pixels, as it is shown. */
  width?: number;
}

export interface ListItem {
  /** Only for tasks. */
  isDone?: boolean;
  blocks: RichBlock[];
}

export interface Cell {
  blocks: RichBlock[];
  /** The first column that the cell covers. */
  column: number;
  columns: number;
  rows: number;
  align?: 'left' | 'center' | 'right';
  /** Six hexadecimal digits. */
  background?: string;
  /** The sides with emphasised borders. */
  strongSides: Side[];
}

export const sides = ['top', 'right', 'bottom', 'left'] as const;
export type Side = (typeof sides)[number];

/** The content of a canvas, independent of file formats. */
export type RichBlock =
  | { kind: 'heading'; level: number; content: Inline[] }
  | { kind: 'paragraph'; content: Inline[] }
  | { kind: 'code'; text: string; language?: string }
  | { kind: 'quote'; blocks: RichBlock[] }
  | { kind: 'list'; style: 'bullets' | 'numbers' | 'tasks'; start: number; items: ListItem[] }
  /** The widths of the columns are shares of 1. */
  | { kind: 'table'; widths: number[]; hasHeader: boolean; rows: Cell[][] }
  | { kind: 'rule' };

const containers = new Set(['div', 'body', 'html', 'main', 'article', 'section']);
const blockNames = new Set(['p', 'pre', 'blockquote', 'ul', 'ol', 'table', 'hr', ...containers]);
const isBlock = ({ name }: Element) => blockNames.has(name) || /^h[1-6]$/.test(name);

export function readRichText(html: string): RichBlock[] {
  return readBlocks(parseBlocks(html));
}

/** Text between blocks becomes a paragraph. */
function readBlocks(nodes: readonly ChildNode[]): RichBlock[] {
  const blocks: RichBlock[] = [];
  let loose: ChildNode[] = [];
  const close = () => {
    const content = readInlines(loose);
    if (content.some((inline) => inline.kind === 'picture' || (inline.kind === 'text' && inline.text.trim())))
      blocks.push({ kind: 'paragraph', content });
    loose = [];
  };
  for (const node of nodes) {
    if (isTag(node) && isBlock(node)) {
      close();
      blocks.push(...readBlock(node));
    } else loose.push(node);
  }
  close();
  return blocks;
}

function readBlock(element: Element): RichBlock[] {
  const { name, children, attribs } = element;
  if (containers.has(name)) return readBlocks(children);
  if (name === 'hr') return [{ kind: 'rule' }];
  if (name === 'pre') return [readCode(children)];
  if (name === 'blockquote') return [{ kind: 'quote', blocks: readBlocks(children) }];
  if (name === 'table') return readTable(element);
  if (name === 'ul' || name === 'ol') {
    const isOfTasks = attribs['data-type'] === 'taskList';
    const style = isOfTasks ? 'tasks' : name === 'ol' ? 'numbers' : 'bullets';
    const items = children.filter(isTag).map((item) => readItem(item, isOfTasks));
    const start = Number(attribs.start) || 1;
    return [{ kind: 'list', style, start: Number.isSafeInteger(start) ? start : 1, items }];
  }
  const content = readInlines(children);
  if (name === 'p') return [{ kind: 'paragraph', content }];
  return [{ kind: 'heading', level: Number(name.slice(1)), content }];
}

function readCode(children: ChildNode[]): RichBlock {
  const [, language] = /\blanguage-(\S+)/.exec(children.find(isTag)?.attribs.class ?? '') ?? [];
  return { kind: 'code', text: DomUtils.textContent(children).replace(/\n$/, ''), language };
}

function readItem({ attribs, children }: Element, isTask: boolean): ListItem {
  const blocks = readBlocks(children.filter((child) => !(isTag(child) && child.name === 'label')));
  return isTask ? { isDone: attribs['data-checked'] === 'true', blocks } : { blocks };
}

function readTable(table: Element): RichBlock[] {
  const grid = gridOf(table);
  if (grid.flat().length === 0) return [];
  const columns = Math.max(1, ...grid.map(({ length }) => length));
  const shares = (table.attribs['data-canvas-col-widths'] ?? '').split(',').map(Number);
  const total = shares.reduce((sum, share) => sum + share, 0);
  const isUsable = shares.length === columns && shares.every((share) => share > 0);
  const known = new Set<Element>();
  const rows = grid.map((line) =>
    [...new Set(line)]
      .filter((cell) => cell && !known.has(cell) && known.add(cell))
      .map((cell) => readCell(cell, grid)),
  );
  const widths = Array.from({ length: columns }, (_, i) =>
    isUsable ? (shares[i] as number) / total : 1 / columns,
  );
  const hasHeader = grid[0]?.every((cell) => cell?.name === 'th') ?? false;
  return [{ kind: 'table', widths, hasHeader, rows }];
}

function readCell(cell: Element, grid: readonly Element[][]): Cell {
  const lines = grid.filter((line) => line.includes(cell));
  const style = new Map(
    (cell.attribs.style ?? '').split(';').map((declaration) => {
      const [property = '', ...value] = declaration.split(':');
      return [property.trim().toLowerCase(), value.join(':').trim().toLowerCase()] as const;
    }),
  );
  const align = style.get('text-align') ?? cell.attribs.align;
  const [, background] = /^#([0-9a-f]{6})$/.exec(style.get('background-color') ?? '') ?? [];
  return {
    blocks: readBlocks(cell.children),
    column: lines[0]?.indexOf(cell) ?? 0,
    columns: lines[0]?.filter((one) => one === cell).length ?? 1,
    rows: lines.length,
    align: align === 'left' || align === 'center' || align === 'right' ? align : undefined,
    background,
    strongSides: sides.filter((side) => style.get(`border-${side}`)?.startsWith('2px solid')),
  };
}

function readInlines(nodes: readonly ChildNode[], marks: Marks = {}): Inline[] {
  return nodes.flatMap((node): Inline[] => {
    if (isText(node))
      return node.data ? [{ kind: 'text', text: node.data.replace(/\s*\n\s*/g, ' '), ...marks }] : [];
    if (!isTag(node)) return [];
    if (node.name === 'br') return [{ kind: 'break' }];
    if (node.name === 'img') return [readPicture(node)];
    return readInlines(node.children, { ...marks, ...marksOf(node) });
  });
}

function marksOf({ name, attribs }: Element): Marks {
  if (name === 'strong' || name === 'b') return { isBold: true };
  if (name === 'em' || name === 'i') return { isItalic: true };
  if (name === 's' || name === 'del' || name === 'strike') return { isStruck: true };
  if (name === 'code') return { isCode: true };
  const isLink = name === 'a' && /^(https?|mailto|tel):/i.test(attribs.href ?? '');
  return isLink ? { link: attribs.href } : {};
}

function readPicture({ attribs }: Element): Picture {
  const source = attribs.src ?? '';
  const [, data] = /^data:image\/(?:png|jpe?g|gif);base64,([\w+/=\s]+)$/i.exec(source) ?? [];
  return {
    kind: 'picture',
    name: attribs.alt || attribs.title || '',
    source,
    bytes: data ? Buffer.from(data, 'base64') : undefined,
    width: Number(attribs.width) || undefined,
  };
}
