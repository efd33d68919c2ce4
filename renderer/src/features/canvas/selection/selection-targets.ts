import type { Editor } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import type { Selection } from '@tiptap/pm/state';
import { CellSelection, cellAround, TableMap } from '@tiptap/pm/tables';
import type { CanvasSelectionTarget } from '#shared/service-api/canvases.ts';
import { readNodeId } from '../model/node-ids.ts';
import type { RevisionSelection } from '../service/contract.ts';
import {
  blockTextLength,
  findNodeIdBlock,
  findSelectionEndBlock,
  type IdBlock,
  textOffsetInBlock,
} from './id-blocks.ts';

type Failure = 'empty_selection' | 'missing_nid' | 'unsupported_selection';

export type SelectionTargetResult = ({ status: 'ok' } & RevisionSelection) | { status: Failure };

type TableStep = CanvasSelectionTarget | Exclude<Failure, 'empty_selection'> | 'not_table';

/** Describes the selection by block ids, with which the service finds it in its own copy. */
export function resolveSelectionTargets({ state: { doc, selection } }: Editor): SelectionTargetResult {
  if (selection.empty) return { status: 'empty_selection' };
  const { from, to } = selection;
  const selectedContent = doc.textBetween(from, to, '\n', ' ').trim();
  const table = resolveTableSelectionTarget(selection);
  if (typeof table !== 'string') return { status: 'ok', selectedContent, targets: [table], from, to };
  if (table !== 'not_table') return { status: table };
  if (selectedContent === '') return { status: 'empty_selection' };
  const [start, end] = [findNodeIdBlock(doc, from, 'start'), findSelectionEndBlock(doc, to)];
  if (!start || !end) return { status: 'missing_nid' };
  const single = singleTarget(doc, { start, end, from, to });
  const targets = single ? [single] : collectSelectionTargets(doc, { start, end, from, to });
  return targets.length > 0
    ? { status: 'ok', selectedContent, targets, from, to }
    : { status: 'unsupported_selection' };
}

export function resolveTableSelectionTarget(selection: Selection): TableStep {
  const [anchor, head] =
    selection instanceof CellSelection
      ? [selection.$anchorCell, selection.$headCell]
      : [cellAround(selection.$from), cellAround(selection.$to)];
  if (!anchor || !head) return 'not_table';
  const table = anchor.node(-1);
  const start = anchor.start(-1);
  if (start !== head.start(-1)) return 'unsupported_selection';
  const nid = readNodeId(table);
  if (!nid) return 'missing_nid';
  const map = TableMap.get(table);
  const { top, bottom, left, right } = map.rectBetween(anchor.pos - start, head.pos - start);
  if (anchor.pos === head.pos) return { kind: 'cell', nid, row: top, col: left };
  const rows = { start_row: top, end_row: bottom - 1 };
  const columns = left === 0 && right === map.width ? {} : { start_col: left, end_col: right - 1 };
  return { kind: 'cell_range', nid, ...rows, ...columns };
}

interface BlockRange {
  start: IdBlock;
  end: IdBlock;
  from: number;
  to: number;
}

function singleTarget(doc: Node, { start, end, from, to }: BlockRange): CanvasSelectionTarget | null {
  const [startOffset, endOffset] = [textOffsetInBlock(start, from), textOffsetInBlock(end, to)];
  if (start.nid === end.nid) return partOf(start, startOffset, endOffset);
  if (start.parent !== end.parent || hasTableBetween(doc, from, to)) return null;
  return {
    kind: 'block_range',
    start: { nid: start.nid, ...(startOffset > 0 && { offset: startOffset }) },
    end: { nid: end.nid, ...(endOffset < blockTextLength(end.node) && { offset: endOffset }) },
  };
}

function partOf({ nid, node }: IdBlock, start_offset: number, end_offset: number): CanvasSelectionTarget {
  const isWhole = start_offset === 0 && end_offset === blockTextLength(node);
  return isWhole ? { kind: 'block', nid } : { kind: 'offset', nid, start_offset, end_offset };
}

function hasTableBetween(doc: Node, from: number, to: number): boolean {
  let isThere = false;
  doc.nodesBetween(from, to, ({ type }) => {
    isThere ||= type.name === 'table';
  });
  return isThere;
}

/** One target for each selected block, in the order of the document. */
function collectSelectionTargets(doc: Node, { start, end, from, to }: BlockRange): CanvasSelectionTarget[] {
  const targets = new Map<number, CanvasSelectionTarget>();
  const add = (target: CanvasSelectionTarget & { nid: number }) => {
    const known = targets.get(target.nid);
    if (known?.kind === 'offset' && target.kind === 'offset') {
      targets.set(target.nid, {
        ...target,
        start_offset: Math.min(known.start_offset, target.start_offset),
        end_offset: Math.max(known.end_offset, target.end_offset),
      });
    } else targets.set(target.nid, known ? { kind: 'block', nid: target.nid } : target);
  };

  doc.nodesBetween(from, to, (node, position) => {
    const nid = readNodeId(node);
    if (node.type.name === 'table' && nid) {
      add({ kind: 'block', nid });
      return false;
    }
    if (node.isText) {
      const block = findNodeIdBlock(doc, Math.max(from, position), 'start');
      if (!block) return;
      const startOffset = block.nid === start.nid ? textOffsetInBlock(block, from) : 0;
      const endOffset = block.nid === end.nid ? textOffsetInBlock(block, to) : blockTextLength(block.node);
      add(partOf(block, startOffset, endOffset) as CanvasSelectionTarget & { nid: number });
    } else if (node.isLeaf && nid && from <= position && position + node.nodeSize <= to) {
      add({ kind: 'block', nid });
    }
  });
  return [...targets.values()];
}
