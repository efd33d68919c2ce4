import { searchForm } from '#shared/documents/names.ts';
import type { FileTreeItem } from './flatten.ts';

interface Place {
  items: readonly FileTreeItem[];
  index: number;
  expandedPaths: ReadonlySet<string>;
  /** How many lines the window shows. */
  pageLength: number;
}

/** What a key does on a line of a tree: it leads to another line, or opens or closes the folder. */
export function moveInTree(key: string, place: Place): number | 'toggle' | undefined {
  const { items, index, expandedPaths, pageLength } = place;
  const item = items[index];
  if (!item) return undefined;
  const { node, parentPath } = item;
  const isExpanded = node.isDirectory && expandedPaths.has(node.path);
  const canToggle = node.isDirectory && node.isAccessible;
  const last = items.length - 1;
  switch (key) {
    case 'ArrowUp':
      return Math.max(index - 1, 0);
    case 'ArrowDown':
      return Math.min(index + 1, last);
    case 'PageUp':
      return Math.max(index - pageLength, 0);
    case 'PageDown':
      return Math.min(index + pageLength, last);
    case 'Home':
      return 0;
    case 'End':
      return last;
    case 'ArrowLeft':
      if (isExpanded && canToggle) return 'toggle';
      return parentPath === undefined ? index : items.findIndex(({ node: { path } }) => path === parentPath);
    case 'ArrowRight':
      if (!isExpanded && canToggle) return 'toggle';
      return isExpanded && items[index + 1]?.parentPath === node.path ? index + 1 : index;
    default:
      return undefined;
  }
}

/**
 * The next line whose name begins with what was typed, which may be no more than the first consonant of a
 * Korean name. A single character goes on from line to line, further ones make the name more exact.
 */
export function findTyped(typed: string, items: readonly FileTreeItem[], index: number): number {
  const sought = searchForm(typed);
  const start = typed.length === 1 ? index + 1 : index;
  for (let step = 0; step < items.length; step += 1) {
    const candidate = (start + step) % items.length;
    const name = items[candidate]?.node.name ?? '';
    // A character may be stored as up to three.
    if (searchForm(name.slice(0, 3 * typed.length)).startsWith(sought)) return candidate;
  }
  return index;
}
