import { expect, test, vi } from 'vitest';
import type { FileTreeNode } from '#renderer/features/project/documents.ts';
import { buildFileTreeFromEntries } from './build.ts';
import { flattenFileTree, folderPathsOf } from './flatten.ts';
import { findTyped, moveInTree } from './move-in-tree.ts';

// Its separator parts the paths.
vi.hoisted(() => vi.stubGlobal('platform', 'linux'));

const file = (path: string) => ({ path, isFolder: false });
const folder = (path: string) => ({ path, isFolder: true });

/** The whole tree as text, an indent for each level. */
function draw(nodes: readonly FileTreeNode[]): string[] {
  return flattenFileTree(nodes, folderPathsOf(nodes)).map(
    ({ node, depth }) => '  '.repeat(depth) + node.name + (node.isDirectory ? '/' : ''),
  );
}

test.each([[['a/b/c.pdf', 'a']], [['a', 'a/b/c.pdf']]])(
  'folders are there because of their files, in whatever order they come: %j',
  async (paths) => {
    const tree = await buildFileTreeFromEntries(paths.map((path) => ({ path, isFolder: path === 'a' })));
    expect(draw(tree)).toEqual(['a/', '  b/', '    c.pdf']);
  },
);

test('folders come first, and names as their language orders them', async () => {
  const entries = ['B', 'a', '제10조.hwp', '제2조.hwp', '나.hwp', '가.hwp'].map(file);
  expect(draw(await buildFileTreeFromEntries([...entries, folder('z')]))).toEqual([
    'z/',
    'a',
    'B',
    '가.hwp',
    '나.hwp',
    '제2조.hwp',
    '제10조.hwp',
  ]);
});

test('a large folder is sorted like a small one', async () => {
  const names = Array.from({ length: 5003 }, (_, i) => `${(i * 7919) % 5003}`);
  const tree = await buildFileTreeFromEntries(names.map(file));
  expect(tree.map(({ name }) => name)).toEqual(names.toSorted((a, b) => Number(a) - Number(b)));
});

test('what is wrong with a file or folder stands with it, and with nothing else', async () => {
  const tree = await buildFileTreeFromEntries([
    { ...folder('locked'), errorKey: 'FolderPermissionDenied' },
    { ...file('locked/a.pdf'), errorKey: 'FolderPermissionDenied', deferred: true },
    file('b.pdf'),
  ]);
  expect(tree).toMatchObject([
    {
      isAccessible: false,
      reasonKey: 'FolderPermissionDenied',
      children: [{ isValid: false, reasonKey: 'FolderPermissionDenied' }],
    },
    { isValid: true },
  ]);
});

test('keys lead through a tree as in an editor', async () => {
  const entries = ['docs/inner/a', 'docs/b', 'locked', 'z'].map(file);
  const tree = await buildFileTreeFromEntries([
    ...entries,
    { ...folder('closed'), errorKey: 'FolderPermissionDenied' },
  ]);
  const expandedPaths = new Set(['docs']);
  const items = flattenFileTree(tree, expandedPaths);
  expect(items.map(({ node }) => node.name)).toEqual(['closed', 'docs', 'inner', 'b', 'locked', 'z']);
  const press = (key: string, index: number) =>
    moveInTree(key, { items, index, expandedPaths, pageLength: 4 });

  expect(press('ArrowLeft', 1)).toBe('toggle');
  expect(press('ArrowRight', 1)).toBe(2);
  expect(press('ArrowRight', 2)).toBe('toggle');
  expect(press('ArrowLeft', 3)).toBe(1);
  expect(press('ArrowRight', 0)).toBe(0);
  expect([press('ArrowUp', 0), press('PageDown', 1), press('PageDown', 4), press('Home', 4)]).toEqual([
    0, 5, 5, 0,
  ]);
  expect(press('a', 0)).toBeUndefined();
});

test('typing leads to the next name that begins so, also by its first consonant', async () => {
  const tree = await buildFileTreeFromEntries(['계약', '공문', 'Report', 'readme'].map(file));
  const items = flattenFileTree(tree, new Set());
  const names = items.map(({ node }) => node.name);
  const find = (typed: string, from: string) => names[findTyped(typed, items, names.indexOf(from))];
  expect(find('r', 'readme')).toBe('Report');
  expect(find('r', 'Report')).toBe('readme');
  expect(find('rep', 'readme')).toBe('Report');
  expect(find('ㄱ', 'readme')).toBe('계약');
  expect(find('고', 'readme')).toBe('공문');
  expect(find('x', 'readme')).toBe('readme');
});
