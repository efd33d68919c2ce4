import WordExtractor from 'word-extractor';
import type { Block } from '../markup-blocks.ts';
import type { Layout } from '../typesetting/typeset-pdf.ts';
import { findHeadings } from './find-headings.ts';

/** The binary documents of older word processors. */
export async function readWord97(bytes: Buffer): Promise<Layout> {
  const body = (await new WordExtractor().extract(bytes)).getBody();
  const blocks: Block[] = [];
  for (const line of body.split('\n')) {
    const last = blocks.at(-1);
    // A tab ends each cell.
    if (line.endsWith('\t')) {
      const cells = line.slice(0, -1).split('\t');
      if (last?.kind === 'table') last.rows.push(cells);
      else blocks.push({ kind: 'table', rows: [cells] });
    } else if (line.trim()) blocks.push({ kind: 'paragraph', text: line.trim() });
  }
  return { sections: findHeadings([blocks]), pageSize: 'A4' };
}
