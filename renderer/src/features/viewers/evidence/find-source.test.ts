import { expect, test, vi } from 'vitest';
import { findSource } from './find-source.ts';

// What a path is depends on the system, which is asked once.
vi.hoisted(() => vi.stubGlobal('platform', 'linux'));

const folder = '/home/mina/papers';

test.each([
  ['the file itself', ['a/lease.txt', 'b/lease.txt'], `${folder}/b/lease.txt`, 'b/lease.txt'],
  [
    'a name that a Mac takes apart',
    ['계약.txt'.normalize('NFD')],
    `${folder}/계약.txt`,
    '계약.txt'.normalize('NFD'),
  ],
  ['no other file of that name', ['b/lease.txt'], `${folder}/a/lease.txt`, undefined],
  [
    'the one of that name, where the folder was elsewhere',
    ['b/lease.txt'],
    '/old/b/lease.txt',
    'b/lease.txt',
  ],
  ['none of two that it could be', ['a/lease.txt', 'b/lease.txt'], undefined, undefined],
])('today’s document is %s', (_what, paths, filePath, found) => {
  const filename = filePath?.split('/').at(-1) ?? 'lease.txt';
  expect(findSource(paths, { filename, filePath }, folder)).toBe(found);
});
