import { globSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, extname, join } from 'node:path';
import { createMultibyteEncoder } from '@exodus/bytes/multi-byte.js';
import { projectRoot } from '../lib/project.ts';
import { blocksOf } from './blocks.ts';
import { writeOrderList } from './order-list.ts';
import { writeHangulDocument } from './writers/hangul-document.ts';
import { writePresentation } from './writers/presentation.ts';
import { Printer, writeWebPage } from './writers/printed-page.ts';
import { writeWordDocument } from './writers/word-document.ts';
import { writeWorkbook } from './writers/workbook.ts';

/**
 * Makes the sample documents anew out of `texts/`: `Handbook.docx.md` becomes `Handbook.docx`; what has no
 * second ending is a document already.
 */
const texts = join(projectRoot, 'scripts/samples/texts');
const samples = join(projectRoot, 'service/samples');

await using printer = await Printer.open();
const writers: Record<string, (markdown: string) => string | Buffer | Promise<Buffer>> = {
  '.html': writeWebPage,
  '.tsv': writeTabSeparated,
  '.xlsx': (text) => writeWorkbook(text, 'xlsx'),
  '.xls': (text) => writeWorkbook(text, 'biff8'),
  '.docx': writeWordDocument,
  '.pptx': writePresentation,
  '.hwpx': writeHangulDocument,
  '.pdf': (text) => printer.print(text),
  '.jpg': (text) => printer.scan(text, 'jpeg'),
  '.png': (text) => printer.scan(text, 'png'),
};

rmSync(samples, { recursive: true, force: true });
for (const source of globSync('**/*.{md,txt}', { cwd: texts })) {
  const text = readFileSync(join(texts, source), 'utf8');
  const name = source.replace(/\.md$/, '');
  const write = writers[extname(name)];
  if (write) save(name, await write(text));
  else save(source, text);
}
save('가격/2025 상반기 주문.csv', createMultibyteEncoder('euc-kr')(writeOrderList()));

function save(name: string, content: string | Uint8Array): void {
  const path = join(samples, name);
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, content);
}

function writeTabSeparated(markdown: string): string {
  const rows = blocksOf(markdown).flatMap((block) => (block.kind === 'table' ? block.rows : []));
  return rows.map((cells) => `${cells.join('\t')}\n`).join('');
}
