/*
 * Checks the pure functions behind the ticking of folders: counting documents, toggling a choice,
 * and finding the folders around a path. Selections are plain sets of paths, with '.' for the
 * whole project.
 */
import { expect, test, vi } from 'vitest';
import { buildFileTreeFromEntries } from '#renderer/features/document-sync/tree/build.ts';
import {
  buildScopeTree,
  documentCountsByFolder,
  foldersAroundSelected,
  isCoveredBySelectedAncestor,
  selectedDocumentCount,
  toggleFolderSelection,
} from './scope-tree.ts';

// Hoisted above the imports, so that the global exists before the imported modules run.
vi.hoisted(() => vi.stubGlobal('platform', 'darwin'));

test('a folder counts the documents in all of its own', async () => {
  const fileTree = await buildFileTreeFromEntries([
    { path: 'a/b/1.pdf', isFolder: false },
    { path: 'a/b/2.pdf', isFolder: false },
    { path: 'a/3.mp4', isFolder: false, errorKey: 'UnsupportedFormat' },
    { path: 'a/4.pdf', isFolder: false },
    { path: 'empty', isFolder: true },
    { path: '5.pdf', isFolder: false },
  ]);
  // 'a' has the two of 'a/b' and 4.pdf, which makes 3; the file with an error does not count. The
  // project adds 5.pdf and has 4.
  const counts = documentCountsByFolder(buildScopeTree({ fileTree, projectName: 'papers' }));
  expect(Object.fromEntries(counts)).toEqual({ '.': 4, a: 3, 'a/b': 2, empty: 0 });
  // A chosen path without a count adds nothing: 2 + 0 + 0.
  expect(selectedDocumentCount(new Set(['a/b', 'empty', 'gone']), counts)).toBe(2);
});

// Ticking 'a' removes 'a/b' and 'a/c/d' but keeps 'ab', which merely begins with the same letter.
// Inside a chosen folder the set stays as it was.
test.each([
  ['a folder', [], 'a', ['a']],
  ['it again', ['a'], 'a', []],
  ['one around others', ['a/b', 'a/c/d', 'ab'], 'a', ['ab', 'a']],
  ['one inside another', ['a'], 'a/b', ['a']],
  ['the whole project', ['a', 'b/c'], '.', ['.']],
  ['something in the whole project', ['.'], 'b/c', ['.']],
])('ticking %s', (_case, selected, folderPath, expected) => {
  const selectedFolderPaths = new Set<string>(selected);
  expect([...toggleFolderSelection({ folderPath, selectedFolderPaths })]).toEqual(expected);
});

test('the folders around a ticked one are mixed, those inside it are ticked with it', () => {
  const selected = new Set(['a/b']);
  expect([...foldersAroundSelected(selected)]).toEqual(['a', '.']);
  expect(['a/b/c', 'a/bc', 'a', '.'].filter((path) => isCoveredBySelectedAncestor(path, selected))).toEqual([
    'a/b/c',
  ]);
});
