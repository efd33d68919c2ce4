import { expect, test, vi } from 'vitest';
import { createTempDirectory } from '#main/features/diagnostics/testing/temp-directory.ts';
import { writeFiles } from '../../testing/write-files.ts';
import type { FolderToList } from './known-folders.ts';
import { type ListedFolders, listFolders } from './list-folders.ts';

const rules = { include: [], exclude: [], supportedExtensions: ['txt'] };

test('one idle thread gets half of what is left, and nobody lists it twice', () => {
  const basePath = createTempDirectory();
  writeFiles(basePath, 'a/1.txt', 'b/2.txt', 'c/3.txt', 'd/4.txt', 'e.txt');
  let now = 0;
  vi.spyOn(performance, 'now').mockImplementation(() => (now += 20));
  const idleThreads = new Int32Array([1]);
  const list = (folders: readonly FolderToList[]) => {
    const told: ListedFolders[] = [];
    listFolders({ basePath, rules, folders, round: 0, idleThreads }, (listed) => told.push(listed));
    return told;
  };

  const told = list([['', undefined]]);
  expect(told.map(({ foldersForOther, isLast }) => [foldersForOther.length, isLast])).toEqual([
    [2, false],
    [0, true],
  ]);
  expect(idleThreads[0]).toBe(0);
  const byOther = told.flatMap(({ foldersForOther }) => list(foldersForOther));
  const contents = [...told, ...byOther].flatMap((listed) => listed.contents);
  expect(contents.map(([path, { names }]) => `${path}: ${names}`).sort()).toEqual([
    ': a/b/c/d/e.txt',
    'a: 1.txt',
    'b: 2.txt',
    'c: 3.txt',
    'd: 4.txt',
  ]);
});
