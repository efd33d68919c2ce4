import { expect, test } from 'vitest';
import { normalizeFolderPath } from './normalize-folder-path.ts';

test.each([
  ['linux', '/home/a', '/home/a/Docs/', '/home/a/Docs'],
  ['darwin', '/Users/a', 'Docs', '/Users/a/Docs'],
  ['darwin', '/Users/a/Docs', '.', '/Users/a/Docs'],
  ['linux', '/home/a', '/', '/'],
  ['win32', 'C:\\Users\\a', 'd:\\Docs\\', 'D:\\Docs'],
  ['win32', 'c:\\Users\\a', 'Docs/2026', 'C:\\Users\\a\\Docs\\2026'],
  ['win32', 'C:\\', 'D:\\', 'D:\\'],
  ['win32', 'C:\\', '\\\\server\\share\\Docs\\', '\\\\server\\share\\Docs'],
  ['win32', 'C:\\', '\\\\nas\\공유', '\\\\nas\\공유'],
  ['win32', 'C:\\', '\\\\nas\\공유\\', '\\\\nas\\공유'],
] as const)('on %s in %s, %s is %s', (platform, workingDirectory, folderPath, expected) => {
  expect(normalizeFolderPath(folderPath, { workingDirectory, platform })).toBe(expected);
});
