/*
 * Checks that what is read from a source file keeps its structure up to the things made of it:
 * tables with their cells and rows, lists with their marks, and drafts with the headings of their
 * documents. The tests write small files to a shared folder and read them through readSource or
 * writeDraft. Several use the same path one after the other, so they must not run at the same
 * time.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import type { Citation } from '#shared/service-api/conversations.ts';
import type { DocumentFile } from '../../processing/types.ts';
import { toCanvasBlocks } from './canvas-blocks.ts';
import { writeDraft } from './making-thread.ts';
import { toPlainText } from './plain-texts.ts';
import { readSource, type Source } from './source-blocks.ts';

const workDir = mkdtempSync(join(tmpdir(), 'torvan-source-'));
afterAll(() => rmSync(workDir, { recursive: true }));

test('a table that is taken out of a document keeps its empty cells and all its rows', async () => {
  const path = join(workDir, 'file');
  // Covers a gap in the middle, at the end and at the start of a row. Empty cells in front of a
  // value must stay, or "43.20" would slip into another column; those behind the last value are
  // dropped, as in "Parts".
  const rows = ['Item | Pieces | Price', '--- | --- | ---', 'Kettle | | 39.90', 'Parts | |', '| | 43.20'];
  writeFileSync(path, `Prices hold until May.\n\n${rows.map((row) => `| ${row} |`).join('\n')}\n`);
  // The path has no extension, so the filename is what names the format.
  const file = { path, filename: 'quote.md', contentType: '', workDir };
  expect(await readSource({ file }, 'part')).toEqual([
    { kind: 'paragraph', text: 'Prices hold until May.' },
    {
      kind: 'table',
      rows: [['Item', 'Pieces', 'Price'], ['Kettle', '', '39.90'], ['Parts'], ['', '', '43.20']],
    },
  ]);
});

test('a file that is made of a long table has all its rows', async () => {
  const path = join(workDir, 'file');
  // With the heading this makes 100,003 rows, and the last item has the number 100,001.
  const rows = Array.from({ length: 100_002 }, (_, i) => `Item ${i},${i}`);
  writeFileSync(path, ['Name,Price', ...rows].join('\n'));
  const [table] = await readSource(
    { file: { path, filename: 'prices.csv', contentType: '', workDir } },
    'part',
  );
  expect(table?.kind === 'table' && [table.rows.length, table.rows.at(-1)]).toEqual([
    100_003,
    ['Item 100001', '100001'],
  ]);
});

// Both files hold the same lists. The HTML leaves out some closing tags, which the standard
// allows, and has a paragraph inside an item.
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
  // The nested "ferry" becomes an item like the others, without a level of its own.
  expect(toPlainText({ title: '', blocks }).trim().split('\n\n')).toEqual([
    '• Passports',
    '• Tickets',
    '• ferry',
    '1. Pack',
    '2. Leave',
  ]);
  // The three bullets share one list, and the numbered items are not part of it.
  expect(toCanvasBlocks({ title: '', blocks })[0]).toMatch(/^<ul>(<li><p>\w+<\/p><\/li>){3}<\/ul>$/);
});

test('a draft names the documents it comes from, once each, and only where there are several', async () => {
  const document = (filename: string) => {
    const path = join(workDir, filename);
    writeFileSync(path, '## Trains\n\nBy rail.\n\n## Hotels\n\nUp to 90.\n');
    return { path, filename, contentType: '', workDir };
  };
  // Only the page and the quotes are filled in, hence the cast.
  const cite = (file: DocumentFile, text: string) => ({
    file,
    citation: { page_number: 1, highlight_quotes: [text] } as unknown as Citation,
  });
  const rules = document('rules.md');
  // Two quotes from one document, whose name must not appear twice later on.
  const cited = [cite(rules, 'By rail.'), cite(rules, 'Up to 90.')];
  const headingsOf = async (sources: Source[]) =>
    (await writeDraft({ title: 'Note', sources })).filter((block) => block.startsWith('<h2>'));
  expect(await headingsOf(cited)).toEqual(['<h2>Trains</h2>', '<h2>Hotels</h2>']);
  // With a second document the names become headings above those of each. "Hotels" is missing
  // under more.md, because only its passage on trains is cited.
  const both = await headingsOf([...cited, cite(document('more.md'), 'By rail.')]);
  expect(both).toEqual(
    ['rules.md', 'Trains', 'Hotels', 'more.md', 'Trains'].map((text) => `<h2>${text}</h2>`),
  );
});
