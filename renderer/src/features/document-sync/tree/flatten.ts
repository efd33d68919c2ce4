import type { FileTreeNode } from '#renderer/features/project/documents.ts';

/** A line of a tree. */
export interface FileTreeItem {
  readonly node: FileTreeNode;
  /** 0 at the top level. */
  readonly depth: number;
  /** The folder that it is in; absent at the top level. */
  readonly parentPath?: string;
  /** Its place among the folder's own, from 1, and how many those are. */
  readonly position: number;
  readonly siblingCount: number;
}

/** What shows of a tree with these folders open, in the order in which it shows. */
export function flattenFileTree(
  nodes: readonly FileTreeNode[],
  expandedPaths: ReadonlySet<string>,
): FileTreeItem[] {
  const items: FileTreeItem[] = [];
  const open: { nodes: readonly FileTreeNode[]; next: number; parentPath?: string }[] = [{ nodes, next: 0 }];
  for (let level = open.at(-1); level; level = open.at(-1)) {
    const node = level.nodes[level.next];
    if (!node) {
      open.pop();
      continue;
    }
    level.next += 1;
    items.push({
      node,
      depth: open.length - 1,
      parentPath: level.parentPath,
      position: level.next,
      siblingCount: level.nodes.length,
    });
    if (node.isDirectory && expandedPaths.has(node.path)) {
      open.push({ nodes: node.children, next: 0, parentPath: node.path });
    }
  }
  return items;
}

/** Every folder of a tree, at any depth. */
export function folderPathsOf(nodes: readonly FileTreeNode[]): Set<string> {
  const paths = new Set<string>();
  const waiting = [nodes];
  for (let siblings = waiting.pop(); siblings; siblings = waiting.pop()) {
    for (const node of siblings) {
      if (!node.isDirectory) continue;
      paths.add(node.path);
      waiting.push(node.children);
    }
  }
  return paths;
}

/** The open folders after one of them was closed, or another one opened. */
export function toggleFolder(expandedPaths: ReadonlySet<string>, path: string): ReadonlySet<string> {
  const others = new Set(expandedPaths);
  return others.delete(path) ? others : others.add(path);
}
