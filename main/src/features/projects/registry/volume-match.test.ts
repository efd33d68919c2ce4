import { expect, test } from 'vitest';
import { isSameVolumePath, matchProjectRow } from './volume-match.ts';

const SYSTEM = '1';
const STICK = '2';

/** A machine with a stick at /Volumes/Stick; anything else on it lies on the system's volume. */
async function volumeIdOf(path: string): Promise<string> {
  if (path.includes('gone')) throw Object.assign(new Error('no such folder'), { code: 'ENOENT' });
  if (path.includes('locked')) throw Object.assign(new Error('no access'), { code: 'EACCES' });
  return path.startsWith('/Volumes/Stick') ? STICK : SYSTEM;
}

test.each([
  ['D:\\Work', 'd:\\Projects\\Work', null, true],
  ['C:\\Work', 'D:\\Work', null, false],
  ['\\\\server\\share\\a', '\\\\?\\UNC\\Server\\share\\b', null, true],
  ['\\\\server\\share\\a', '\\\\server\\other\\a', null, false],
  ['C:\\Work', '\\\\?\\C:\\Work', null, true],
  ['C:\\Work', '/Users/a/Work', SYSTEM, false],
  ['/Users/a/Work', '/Users/a/Plans', SYSTEM, true],
  ['/Users/a/Work', '/Users/a/Plans', null, false],
  ['/Users/a/Work', '/Volumes/Stick/Work', STICK, false],
  ['/Users/a/locked', '/Users/a/Plans', SYSTEM, false],
  ['/Users/a/gone', '/Users/a/Plans', SYSTEM, false],
  ['/Volumes/Stick/gone', '/Volumes/Stick/Work', STICK, true],
  ['/Volumes/Stick/gone', '/Volumes/Other/Work', STICK, false],
  ['/Volumes/Unplugged/gone', '/Volumes/Unplugged/Work', SYSTEM, false],
])('%s and %s on volume %s: %s', async (storedPath, folderPath, volumeId, expected) => {
  expect(await isSameVolumePath(storedPath, folderPath, volumeId, volumeIdOf)).toBe(expected);
});

test('a row with a matching volume is preferred to one without', async () => {
  const rows = [
    { projectId: 1, folderPath: 'C:\\Other', volumeId: null },
    { projectId: 2, folderPath: 'D:\\Old', volumeId: null },
    { projectId: 3, folderPath: 'C:\\New', volumeId: '5' },
  ];
  expect((await matchProjectRow(rows, 'D:\\Work', '5'))?.projectId).toBe(3);
  expect((await matchProjectRow(rows, 'D:\\Work', '6'))?.projectId).toBe(2);
  expect(await matchProjectRow(rows, 'E:\\Work', null)).toBeNull();
});
