import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { toCanvasBlocks } from './canvas-blocks.ts';
import { toPlainText } from './plain-texts.ts';
import { readSource } from './source-blocks.ts';

const workDir = mkdtempSync(join(tmpdir(), 'torvan-source-'));
afterAll(() => rmSync(workDir, { recursive: true }));

test('a table that is taken out of a document keeps its empty cells and all its rows', async () => {
  const path = join(workDir, 'file');
  const rows = ['Item | Pieces | Price', '--- | --- | ---', 'Kettle | | 39.90', 'Parts | |', '| | 43.20'];
  writeFileSync(path, `Prices hold until May.\n\n${rows.map((row) => `| ${row} |`).join('\n')}\n`);
  const file = { path, filename: 'quote.md', contentType: '', workDir };
  expect(await readSource({ file }, 'part')).toEqual([
    { kind: 'paragraph', text: 'Prices hold until May.' },
    {
      kind: 'table',
      rows: [['Item', 'Pieces', 'Price'], ['Kettle', '', '39.90'], ['Parts'], ['', '', '43.20']],
    },
  ]);
});

test.each([
  ['list.md', '- Passports\n- Tickets\n  - ferry\n\n1. Pack\n2. Leave\n'],
  [
    'list.html',
    '<ul><li>Passports<li><p>Tickets</p><ul><li>ferry</ul></ul><ol><li>Pack</li><li>Leave</li></ol>',
  ],
])('the lists of %s keep their bullets and numbers in what is made of it', async (filename, content) => {
  const path = join(workDir, 'file');
  writeFileSync(path, content);
  const blocks = await readSource({ file: { path, filename, contentType: '', workDir } }, 'whole');
  expect(toPlainText({ title: '', blocks }).trim().split('\n\n')).toEqual([
    '• Passports',
    '• Tickets',
    '• ferry',
    '1. Pack',
    '2. Leave',
  ]);
  expect(toCanvasBlocks({ title: '', blocks })[0]).toMatch(/^<ul>(<li><p>\w+<\/p><\/li>){3}<\/ul>$/);
});
