// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { addRecentCodeFolder, folderDisplayName, loadRecentCodeFolders } from './recent-folders.ts';

test.each([
  ['not JSON', []],
  ['{"a":1}', []],
  ['[1, "/x"]', ['/x']],
])('of what is stored, %s, the folders are taken', (stored, folders) => {
  localStorage.setItem('torvan.code.recentFolders', stored);
  expect(loadRecentCodeFolders()).toEqual(folders);
});

test('the eleventh folder takes the place of the oldest, one of them comes to the front', () => {
  const ten = Array.from({ length: 10 }, (_, index) => `/${index}`);
  expect(addRecentCodeFolder(ten, '/new')).toEqual(['/new', ...ten.slice(0, 9)]);
  expect(addRecentCodeFolder(ten, '/9')).toEqual(['/9', ...ten.slice(0, 9)]);
});

test.each([
  ['C:\\Work\\shop\\', 'shop'],
  ['/projects/shop', 'shop'],
  ['/', '/'],
])('%s is called %s', (path, name) => {
  expect(folderDisplayName(path)).toBe(name);
});
