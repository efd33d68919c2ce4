import { type Element, isTag } from 'domhandler';
import type { CanvasContext, CanvasSelectionTarget } from '#shared/service-api/canvases.ts';
import { type CanvasDocument, gridOf, htmlWithoutIds, readText } from './canvas-document.ts';

/** A part of the text of a block or table cell. */
export interface Part {
  block: Element;
  start: number;
  end: number;
  isWhole: boolean;
}

export interface Place {
  /** In the order of the text. */
  parts: readonly Part[];
  /** The rows of a table that are selected as a whole. */
  rows: readonly Element[];
}

/**
 * Finds the selected place in the current canvas. `missing`: it no longer exists. `changed`: its text is no longer what
 * the user selected.
 */
export function findPlace(
  canvas: CanvasDocument,
  { targets, selectedContent }: CanvasContext,
): Place | 'missing' | 'changed' {
  const found = targets.map((target) => resolve(canvas, target));
  if (found.some((place) => !place)) return 'missing';
  const place: Place = {
    parts: found.flatMap((one) => one?.parts ?? []),
    rows: found.flatMap((one) => one?.rows ?? []),
  };
  const wanted = letters(selectedContent);
  if (letters(textOf(place)) === wanted) return place;
  const moved = findWithin(place, selectedContent);
  return moved ?? 'changed';
}

/** Everything in the canvas. */
export function wholeOf(canvas: CanvasDocument): Place {
  return { parts: canvas.blocks.map((block) => partOf(block)), rows: [] };
}

export function textOf({ parts }: Place): string {
  return parts.map(({ block, start, end }) => readText(block).text.slice(start, end)).join('\n');
}

/** For finding out whether a place has changed. */
export function signatureOf({ parts }: Place): string {
  return parts.map(({ block }) => htmlWithoutIds(block)).join('\n');
}

/** Ignores white space, since clients may separate blocks differently. */
function letters(text: string): string {
  return text.replace(/\s+/g, '');
}

/** Finds the selected text elsewhere in its block, if the text before it has changed. */
function findWithin({ parts }: Place, selectedContent: string): Place | undefined {
  const [part, ...others] = parts;
  if (!part || others.length > 0 || !selectedContent) return undefined;
  const { text } = readText(part.block);
  const start = text.indexOf(selectedContent);
  if (start < 0 || start !== text.lastIndexOf(selectedContent)) return undefined;
  return { parts: [partOf(part.block, start, start + selectedContent.length)], rows: [] };
}

function resolve(canvas: CanvasDocument, target: CanvasSelectionTarget): Place | undefined {
  switch (target.kind) {
    case 'block':
    case 'offset': {
      const block = canvas.blockWithId(target.nid);
      const [start, end] = target.kind === 'offset' ? [target.start_offset, target.end_offset] : [];
      return block && { parts: [partOf(block, start, end)], rows: [] };
    }
    case 'block_range':
      return rangeOf(canvas, target);
    case 'cell':
    case 'cell_range': {
      const table = canvas.blockWithId(target.nid);
      return table?.name === 'table' ? cellsOf(table, target) : undefined;
    }
  }
}

function partOf(block: Element, start = 0, end?: number): Part {
  const { length } = readText(block).text;
  const last = Math.min(end ?? length, length);
  return { block, start: Math.min(start, last), end: last, isWhole: start === 0 && last === length };
}

function rangeOf(
  canvas: CanvasDocument,
  { start, end }: Extract<CanvasSelectionTarget, { kind: 'block_range' }>,
): Place | undefined {
  const [first, last] = [canvas.blockWithId(start.nid), canvas.blockWithId(end.nid)];
  if (!first?.parent || first.parent !== last?.parent) return undefined;
  const siblings = first.parent.children;
  const blocks = siblings.slice(siblings.indexOf(first), siblings.indexOf(last) + 1).filter(isTag);
  if (blocks.length === 0) return undefined;
  const parts = blocks.map((block) =>
    partOf(block, block === first ? start.offset : undefined, block === last ? end.offset : undefined),
  );
  return { parts, rows: [] };
}

function cellsOf(
  table: Element,
  target: Extract<CanvasSelectionTarget, { kind: 'cell' | 'cell_range' }>,
): Place | undefined {
  const grid = gridOf(table);
  const [top, bottom, left, right] =
    target.kind === 'cell'
      ? [target.row, target.row, target.col, target.col]
      : [target.start_row, target.end_row, target.start_col ?? 0, target.end_col ?? Number.POSITIVE_INFINITY];
  const lines = grid.slice(top, bottom + 1).map((line) => line.slice(left, right + 1));
  const cells = [...new Set(lines.flat())].filter(Boolean);
  if (cells.length === 0 || lines.length <= bottom - top) return undefined;
  const isOfRows = target.kind === 'cell_range' && target.start_col === undefined;
  const rows = isOfRows ? [...new Set(cells.map((cell) => cell.parent as Element))] : [];
  return { parts: cells.map((cell) => partOf(cell)), rows };
}
