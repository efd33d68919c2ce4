import { expect, test, vi } from 'vitest';
import { createTempDirectory } from '#main/features/diagnostics/testing/temp-directory.ts';
import { writeFiles } from '../../document-sync/testing/write-files.ts';
import { type ListedFolders, listFolders } from './list-folders.ts';

const rules = { include: [], exclude: [], supportedExtensions: ['txt'] };

test('one idle thread gets half of what is left, and nobody lists it twice', () => {
  const basePath = createTempDirectory();
  const files = ['a/1.txt', 'b/2.txt', 'c/3.txt', 'd/4.txt', 'e.txt'];
  writeFiles(basePath, ...files);
  let now = 0;
  vi.spyOn(performance, 'now').mockImplementation(() => (now += 1000));
  const idleThreads = new Int32Array([1]);
  const list = (folders: string[]) => {
    const told: ListedFolders[] = [];
    listFolders({ basePath, rules, folders, idleThreads }, (listed) => told.push(listed));
    return told;
  };

  const told = list(['']);
  expect(told.map(({ foldersForOther, isLast }) => [foldersForOther.length, isLast])).toEqual([
    [2, false],
    [0, true],
  ]);
  expect(idleThreads[0]).toBe(0);
  const byOther = told.flatMap(({ foldersForOther }) => list(foldersForOther));
  expect([...told, ...byOther].flatMap(({ paths }) => paths).sort()).toEqual(files);
});

test('a folder with very many files is told of in parts', () => {
  const basePath = createTempDirectory();
  writeFiles(basePath, ...Array.from({ length: 5001 }, (_, index) => `${index}.txt`));
  const counts: number[] = [];
  const idleThreads = new Int32Array(1);
  listFolders({ basePath, rules, folders: [''], idleThreads }, ({ paths }) => counts.push(paths.length));
  expect(counts).toEqual([5000, 1]);
});
