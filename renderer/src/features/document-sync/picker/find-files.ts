import type { FileTreeNode } from '#renderer/features/project/documents.ts';
import { TimeSlices } from '#shared/async/time-slices.ts';
import { searchForm } from '#shared/documents/names.ts';

/** With more results people type another character. */
const MAX_FOUND = 100;

/** Limits the size of a message to the main process. */
const NAMES_PER_CALL = 5000;

/**
 * Files and folders with the text in their names. Those come first that are called so, since no further letter would
 * lead to them, and then those that begin with it.
 */
export async function findByName(
  nodes: readonly FileTreeNode[],
  text: string,
  signal: AbortSignal,
): Promise<FileTreeNode[]> {
  const sought = searchForm(text);
  const slices = new TimeSlices();
  const called: FileTreeNode[] = [];
  const beginning: FileTreeNode[] = [];
  const others: FileTreeNode[] = [];
  for (const node of walk(nodes)) {
    const name = searchForm(node.name);
    const position = name.indexOf(sought);
    if (position !== -1) {
      const group = position > 0 ? others : isWholeName(name, sought) ? called : beginning;
      if (group.length < MAX_FOUND) group.push(node);
    }
    if (slices.isOver) await slices.next();
    signal.throwIfAborted();
  }
  return [...called, ...beginning, ...others].slice(0, MAX_FOUND);
}

/** Nobody types the ending of a file. */
function isWholeName(name: string, sought: string): boolean {
  return name === sought || name.startsWith(`${sought}.`);
}

/** Files and folders with names that come near the text, the nearest first. */
export async function findSimilar(
  nodes: readonly FileTreeNode[],
  text: string,
  signal: AbortSignal,
): Promise<FileTreeNode[]> {
  const all = [...walk(nodes)];
  const found: { node: FileTreeNode; score: number }[] = [];
  for (let start = 0; start < all.length; start += NAMES_PER_CALL) {
    const part = all.slice(start, start + NAMES_PER_CALL);
    const names = part.map(({ name }) => name);
    const result = await window.torvan.similaritySearch.searchFileNames(names, text);
    signal.throwIfAborted();
    const matches = result.ok ? result.data : [];
    found.push(...matches.flatMap(({ index, score }) => ({ node: part[index] as FileTreeNode, score })));
  }
  return found
    .sort((a, b) => b.score - a.score)
    .slice(0, MAX_FOUND)
    .map(({ node }) => node);
}

/** The folder at a path. */
export function findFolder(nodes: readonly FileTreeNode[], path: string): readonly FileTreeNode[] {
  for (const node of walk(nodes)) if (node.isDirectory && node.path === path) return node.children;
  return [];
}

/** In the order in which they stand in the tree; without files of other kinds than documents. */
function* walk(nodes: readonly FileTreeNode[]): Generator<FileTreeNode> {
  const open = [nodes.values()];
  for (let level = open.at(-1); level; level = open.at(-1)) {
    const { value: node } = level.next();
    if (!node) {
      open.pop();
      continue;
    }
    if (node.reasonKey !== 'UnsupportedExtension') yield node;
    if (node.isDirectory) open.push(node.children.values());
  }
}
