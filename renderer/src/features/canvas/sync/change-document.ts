import type { Editor } from '@tiptap/core';
import { closeHistory } from '@tiptap/pm/history';
import type { Node } from '@tiptap/pm/model';
import type { EditorState, Transaction } from '@tiptap/pm/state';
import { getEditorView } from '../model/editor-view.ts';
import { changesBetween } from './changes.ts';

/** Shows another document: as one undo step between those of the user, or unseen by the history. */
export function showDocument(editor: Editor, document: Node, { isUndoStep = false } = {}): void {
  const isComposing = getEditorView(editor)?.composing ?? false;
  const transaction = changeDocument(editor.state, document, isComposing).setMeta('preventUpdate', true);
  editor.view.dispatch(isUndoStep ? closeHistory(transaction) : transaction.setMeta('addToHistory', false));
  if (isUndoStep) editor.view.dispatch(closeHistory(editor.state.tr).setMeta('addToHistory', false));
}

/**
 * Leads from the editor's document to another one by changing only what differs: the caret stays, and so do earlier
 * undo steps. While a syllable is being composed, its block and all around it get their ids later: browsers double
 * the syllable when these change.
 */
export function changeDocument(
  { doc, selection, tr }: EditorState,
  document: Node,
  isComposing: boolean,
): Transaction {
  changeContent(tr, doc, document, 0);
  const composedAt = isComposing ? tr.mapping.map(selection.head) : -1;
  document.descendants((node, position) => {
    const { canvasNid } = node.attrs;
    const isAroundComposed = position < composedAt && composedAt < position + node.nodeSize;
    if (
      canvasNid !== undefined &&
      !isAroundComposed &&
      tr.doc.nodeAt(position)?.attrs.canvasNid !== canvasNid
    ) {
      tr.setNodeAttribute(position, 'canvasNid', canvasNid);
    }
    return !node.isTextblock;
  });
  return tr;
}

/** From the last child to the first, so that the places of those before stay right. */
function changeContent(tr: Transaction, before: Node, after: Node, start: number): void {
  const positions = [start];
  for (const child of before.children) positions.push((positions.at(-1) as number) + child.nodeSize);
  for (const { from, to, blocks, isInPlace } of changesBetween(before, after).reverse()) {
    const position = positions[from] as number;
    const [old, block] = [before.child(Math.min(from, before.childCount - 1)), blocks[0]];
    if (isInPlace && block && !block.isLeaf) changeNode(tr, old, block, position);
    else tr.replaceWith(position, positions[to] as number, blocks);
  }
}

function changeNode(tr: Transaction, before: Node, after: Node, position: number): void {
  if (after.isTextblock) changeText(tr, before, after, position + 1);
  else changeContent(tr, before, after, position + 1);
  const attrs = { ...after.attrs, canvasNid: before.attrs.canvasNid };
  const isMarked = Object.entries(attrs).some(([name, value]) => !isEqual(value, before.attrs[name]));
  if (isMarked) tr.setNodeMarkup(position, null, attrs);
}

function changeText(tr: Transaction, before: Node, after: Node, start: number): void {
  const from = before.content.findDiffStart(after.content);
  const end = before.content.findDiffEnd(after.content);
  if (from === null || !end) return;
  // Of repeated characters either end may claim the same ones.
  const overlap = Math.max(0, from - Math.min(end.a, end.b));
  tr.replace(start + from, start + end.a + overlap, after.slice(from, end.b + overlap));
}

/** Attributes are plain values or records of such. */
function isEqual(a: unknown, b: unknown): boolean {
  return a === b || JSON.stringify(a) === JSON.stringify(b);
}
