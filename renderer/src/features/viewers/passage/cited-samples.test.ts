import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { getDocument, VerbosityLevel } from 'pdfjs-dist/legacy/build/pdf.mjs';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { processDocument } from '#service/processing/process-document.ts';
import { readSampleFiles } from '#service/testing/sample-files.ts';
import { findQuotes } from '#shared/documents/quotes/find-quotes.ts';

const samples = readSampleFiles();
let folder: string;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'torvan-samples-'));
});
afterAll(() => rm(folder, { recursive: true }));

test.each(samples.filter(({ path }) => /\.(pdf|docx|pptx|hwpx)$/.test(path)))(
  'every passage that an answer may cite is found on its page: $path',
  async ({ filename, content }) => {
    const file = join(folder, 'document');
    await writeFile(file, content);
    const { passages, renderedPdf } = await processDocument({
      path: file,
      filename,
      contentType: '',
      workDir: folder,
    });
    const data = new Uint8Array(await readFile(renderedPdf ?? file));
    const pdf = await getDocument({ data, verbosity: VerbosityLevel.ERRORS }).promise;
    const missing: string[] = [];
    const pages = new Map<number, string[]>();
    for (const { text, quotes = [text], pageNumber } of passages) {
      if (!pages.has(pageNumber)) {
        const { items } = await (await pdf.getPage(pageNumber)).getTextContent();
        pages.set(
          pageNumber,
          items.flatMap((item) => ('str' in item ? item.str : [])),
        );
      }
      const pieces = pages.get(pageNumber) as string[];
      const found = findQuotes(pieces, quotes)
        .map(({ piece, start, end }) => pieces[piece]?.slice(start, end))
        .join('');
      const letters = (value: string) => value.replace(/[^\p{L}\p{N}]/gu, '').length;
      if (letters(found) < letters(quotes.join(''))) missing.push(`${quotes.join(' | ')} => ${found}`);
    }
    expect(missing).toEqual([]);
  },
);
