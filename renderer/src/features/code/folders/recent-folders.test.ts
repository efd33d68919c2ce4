// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { publishTestBridge } from '#renderer/shared/testing/test-bridge.ts';
import { addRecentCodeFolder, folderDisplayName, loadRecentCodeFolders } from './recent-folders.ts';

test.each([
  ['not JSON', []],
  ['{"a":1}', []],
  ['[1, "/x"]', ['/x']],
])('the former list for all accounts, %s, is sent to the main process once', async (stored, folders) => {
  publishTestBridge();
  const recentFolders = vi.mocked(window.torvan.code.recentFolders);
  recentFolders.mockResolvedValue({ ok: true, data: ['/own'] });
  localStorage.setItem('torvan.code.recentFolders', stored);
  expect(await loadRecentCodeFolders()).toEqual(['/own']);
  await loadRecentCodeFolders();
  expect(recentFolders.mock.calls).toEqual([[folders], [[]]]);
});

test('an eleventh folder replaces the oldest, and a known one moves to the front', () => {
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
