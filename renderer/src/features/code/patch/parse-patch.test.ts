import { expect, test } from 'vitest';
import { parsePatch } from './parse-patch.ts';

const told = (patch: string) =>
  parsePatch(patch).map(({ kind, number = '', text }) => `${kind} ${number} ${text}`);

test('removed lines have old line numbers and others new ones, and lines that look like headers are kept', () => {
  const patch = [
    'diff --git a/a.sql b/a.sql',
    'index 1..2 100644',
    '--- a/a.sql',
    '+++ b/a.sql',
    '@@ -1,3 +1,3 @@ create',
    ' one',
    '--- two',
    '+++ 2',
    ' three',
    '@@ -20 +20,2 @@',
    ' twenty',
    '+more',
    '\\ No newline at end of file',
    '',
  ].join('\n');
  expect(told(patch)).toEqual([
    'same 1 one',
    'removed 2 -- two',
    'added 2 ++ 2',
    'same 3 three',
    'gap  ',
    'same 20 twenty',
    'added 21 more',
  ]);
});

test('a patch for several files has their names, and a binary file is mentioned', () => {
  const file = (name: string) => `--- a/${name}\n+++ b/${name}\n@@ -1 +1 @@\n-a\n+b\n`;
  expect(told(`diff --git a/x b/x\n${file('x')}diff --git a/y b/y\n${file('y')}`)).toEqual([
    'gap  x',
    'removed 1 a',
    'added 1 b',
    'gap  y',
    'removed 1 a',
    'added 1 b',
  ]);
  expect(told('diff --git a/p b/p\nBinary files a/p and b/p differ\n')).toEqual([
    'gap  Binary files a/p and b/p differ',
  ]);
});
