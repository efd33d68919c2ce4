/*
 * Checks which folders recommendFolders picks, in what order and with what details, on a tree of
 * seven files. The helper builds the tree and the document counts with the same functions that
 * other code imports, so the ratings rest on real folder counts. Each case supplies only the clues
 * that it is about.
 */
import { expect, test, vi } from 'vitest';
import { buildFileTreeFromEntries } from '#renderer/features/document-sync/tree/build.ts';
import { buildScopeTree, documentCountsByFolder } from '../scope-tree.ts';
import { type Clues, recommendFolders } from './recommend-folders.ts';

vi.hoisted(() => vi.stubGlobal('platform', 'darwin'));

const contracts = ['contracts', 'contract'];

/**
 * The time of a file is its position in the list, counted from 1, so moving files changes the
 * expected modifiedAt. Clues that a case leaves out are empty.
 */
async function recommend(files: readonly string[], clues: Partial<Clues>) {
  const entries = files.map((path, i) => ({ path, isFolder: false, modifiedAt: i + 1 }));
  const tree = buildScopeTree({ fileTree: await buildFileTreeFromEntries(entries), projectName: 'papers' });
  const scopeTree = { entries, tree, countByFolder: documentCountsByFolder(tree) };
  return recommendFolders(scopeTree, { paths: [], words: [], ...clues });
}

const files = [
  'Contracts/2025/a.pdf',
  'Contracts/2026/b.pdf',
  'Contracts/2026/old/c.pdf',
  'Photos/2026/d.pdf',
  'Subcontractors/e.pdf',
  '2026년 납품계약/f.pdf',
  'g.pdf',
];

// In the second case Contracts/2026 holds both words and scores 1, while Contracts alone gets just
// over 0.6 and falls below 0.75 of the best. In the fifth, Contracts has 1 for its name plus 2/3
// for two of three documents, ahead of the 1/3 of Subcontractors, whose name holds the word only
// inside a longer one.
test.each<[string, Partial<Clues>, string[]]>([
  ['a word stands for the folder around those that it fits as well', { words: [contracts] }, ['Contracts']],
  ['names count together with those around them', { words: [contracts, ['2026']] }, ['Contracts/2026']],
  ['Korean nouns stand in others', { words: [['계약서', '계약']] }, ['2026년 납품계약']],
  ['documents speak for their folder', { paths: ['Photos/2026/d.pdf'] }, ['Photos/2026']],
  [
    'the folder with most of them comes first',
    {
      paths: ['Subcontractors/e.pdf', 'Contracts/2026/old/c.pdf', 'Contracts/2025/a.pdf'],
      words: [contracts],
    },
    ['Contracts', 'Subcontractors'],
  ],
  ['what has gone speaks for nothing', { paths: ['Photos/2026/gone.pdf', 'gone/d.pdf'] }, []],
  ['the whole project is no choice', { paths: ['g.pdf'], words: [['papers']] }, []],
  ['nothing fits', { words: [['space']] }, []],
])('%s', async (_rule, clues, expected) => {
  expect((await recommend(files, clues)).map(({ path }) => path)).toEqual(expected);
});

test('a folder comes with the documents that speak for it, and its latest change', async () => {
  const paths = ['Contracts/2026/old/c.pdf', 'Contracts/2025/a.pdf'];
  // b.pdf lies in the folder too but isn't among the clues, so it isn't named. The times of a, b
  // and c are 1, 2 and 3, hence 3.
  expect(await recommend(files, { paths, words: [contracts] })).toEqual([
    { path: 'Contracts', fileNames: ['c.pdf', 'a.pdf'], modifiedAt: 3 },
  ]);
});
