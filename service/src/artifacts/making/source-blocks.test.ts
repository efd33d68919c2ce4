import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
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
