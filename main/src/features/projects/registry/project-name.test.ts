import { expect, test } from 'vitest';
import { projectNameOf } from './project-name.ts';

test.each([
  ['/home/a/Plans', 'linux', 'Plans'],
  ['/', 'darwin', '/'],
  ['D:\\Plans', 'win32', 'Plans'],
  ['D:\\', 'win32', 'D:'],
  ['\\\\server\\share\\', 'win32', 'share'],
] as const)('%s on %s is called %s', (folderPath, platform, name) => {
  expect(projectNameOf(folderPath, platform)).toBe(name);
});
