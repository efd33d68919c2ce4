import type { Editor } from '@tiptap/core';
import { closeHistory } from '@tiptap/pm/history';
import type { Node } from '@tiptap/pm/model';
import type { Transaction } from '@tiptap/pm/state';
import type { EditorView } from '@tiptap/pm/view';
import { parseCanvasHtml } from './html.ts';
import { blockTextOf, nodeIdTypes, readNodeId } from './node-ids.ts';

interface ReplaceOptions {
  addToHistory: boolean;
  /** Tells the listeners of the editor, for whom it then is an edit of the user. */
  emitUpdate: boolean;
}

const silently: ReplaceOptions = { addToHistory: false, emitUpdate: false };

/** The view while it is on the page: commands that focus or measure do nothing without one. */
export function getEditorView(editor: Editor | null): EditorView | null {
  return editor && !editor.isDestroyed ? editor.view : null;
}

/** Replaces only the blocks from the first to the last that differ: the caret stays in all others. */
export function replaceDocument(editor: Editor, document: Node, options: ReplaceOptions): void {
  const { doc, tr } = editor.state;
  const [before, after] = [doc.children, document.children];
  const most = Math.min(before.length, after.length);
  let start = 0;
  while (start < most && before[start]?.eq(after[start] as Node)) start += 1;
  let end = 0;
  while (end < most - start && before.at(-1 - end)?.eq(after.at(-1 - end) as Node)) end += 1;
  if (start + end === before.length && before.length === after.length) return;
  const from = sizeOf(before.slice(0, start));
  const to = doc.content.size - sizeOf(before.slice(before.length - end));
  dispatch(editor, tr.replaceWith(from, to, after.slice(start, after.length - end)), options);
}

export function replaceDocumentSilently(editor: Editor, document: Node): void {
  replaceDocument(editor, document, silently);
}

/** One undo leads from `after` to `before`, and the user's edits around it keep steps of their own. */
export function applyHistoryCommit(editor: Editor, before: Node, after: Node): void {
  if (before.eq(after)) {
    replaceDocumentSilently(editor, after);
    return;
  }
  dispatch(editor, closeHistory(editor.state.tr), silently);
  replaceDocumentSilently(editor, before);
  replaceDocument(editor, after, { addToHistory: true, emitUpdate: false });
  dispatch(editor, closeHistory(editor.state.tr), silently);
}

/**
 * Takes over the ids of HTML that differs from the editor in nothing else; answers whether it was so. The caret and
 * the undo steps stay as they are.
 */
export function patchNodeIds(editor: Editor, html: string): boolean {
  const document = parseCanvasHtml(editor, html);
  const { doc, tr } = editor.state;
  if (!document || !sameContentIgnoringNodeIds(doc, document)) return false;
  const [current, stamped] = [nodeIdCandidates(doc), nodeIdCandidates(document)];
  if (current.length === 0 || current.length !== stamped.length) return false;
  const composed = composedBlock(editor);
  for (const [index, { node, position }] of current.entries()) {
    const { node: source } = stamped[index] as Candidate;
    if (source.type.name !== node.type.name || blockTextOf(source) !== blockTextOf(node)) return false;
    const id = readNodeId(source);
    if (id === readNodeId(node)) continue;
    if (id === null) return false;
    if (node !== composed) tr.setNodeAttribute(position, 'canvasNid', id);
  }
  if (tr.docChanged) dispatch(editor, tr, silently);
  return true;
}

/** Browsers double a syllable that is being composed when its paragraph changes: it gets its id later. */
function composedBlock(editor: Editor): Node | null {
  return getEditorView(editor)?.composing ? editor.state.selection.$head.parent : null;
}

export function sameContentIgnoringNodeIds(a: Node, b: Node): boolean {
  return contentOf(a) === contentOf(b);
}

const contents = new WeakMap<Node, string>();

function contentOf(doc: Node): string {
  const { children } = doc;
  const last = children.findLastIndex((block) => block.type.name !== 'paragraph' || block.childCount > 0);
  return children
    .slice(0, Math.max(last + 1, 1))
    .map(contentOfBlock)
    .join();
}

/** Blocks never change, so that each is written out once, however often the document around it does. */
function contentOfBlock(block: Node): string {
  const known = contents.get(block);
  if (known !== undefined) return known;
  const content = JSON.stringify(block, (key, value) => (key === 'canvasNid' ? undefined : value));
  contents.set(block, content);
  return content;
}

interface Candidate {
  node: Node;
  position: number;
}

function nodeIdCandidates(doc: Node): Candidate[] {
  const candidates: Candidate[] = [];
  doc.descendants((node, position) => {
    const isEmptyParagraph = node.type.name === 'paragraph' && node.childCount === 0 && !readNodeId(node);
    if (nodeIdTypes.includes(node.type.name) && !isEmptyParagraph) candidates.push({ node, position });
  });
  return candidates;
}

function dispatch(
  editor: Editor,
  transaction: Transaction,
  { addToHistory, emitUpdate }: ReplaceOptions,
): void {
  if (!addToHistory) transaction.setMeta('addToHistory', false);
  if (!emitUpdate) transaction.setMeta('preventUpdate', true);
  editor.view.dispatch(transaction);
}

function sizeOf(blocks: readonly Node[]): number {
  return blocks.reduce((size, block) => size + block.nodeSize, 0);
}
