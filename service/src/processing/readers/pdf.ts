import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import { getDocument, VerbosityLevel } from 'pdfjs-dist/legacy/build/pdf.mjs';
import { findLines, type PlacedText, readLines } from '../page-lines.ts';
import type { Passage } from '../types.ts';

const pdfjs = dirname(createRequire(import.meta.url).resolve('pdfjs-dist/package.json'));

export async function readPdf(bytes: NonSharedBuffer): Promise<Passage[]> {
  const loading = getDocument({
    // The same bytes: a copy of a large document would double what it takes.
    data: new Uint8Array(bytes.buffer, bytes.byteOffset, bytes.length),
    // Korean fonts name their letters by these tables.
    cMapUrl: join(pdfjs, 'cmaps/'),
    standardFontDataUrl: join(pdfjs, 'standard_fonts/'),
    verbosity: VerbosityLevel.ERRORS,
  });
  try {
    const pdf = await loading.promise;
    const passages: Passage[] = [];
    for (let pageNumber = 1; pageNumber <= pdf.numPages; pageNumber++) {
      const page = await pdf.getPage(pageNumber);
      const { items } = await page.getTextContent();
      const words = items.flatMap((item): PlacedText[] => {
        if (!('str' in item)) return [];
        const [, , , , x, baseline] = item.transform;
        return [{ text: item.str, x, y: -baseline, width: item.width, height: item.height }];
      });
      page.cleanup();
      for (const { boxes, ...statement } of readLines(findLines(words))) {
        passages.push({ ...statement, pageNumber, place: { kind: 'page_text' } });
      }
    }
    return passages;
  } finally {
    await loading.destroy();
  }
}
