import WordExtractor from 'word-extractor';
import type { Block } from '../markup-blocks.ts';
import type { Layout } from '../typesetting/typeset-pdf.ts';
import { findHeadings } from './find-headings.ts';
import { word97Marks } from './lists/word-97-lists.ts';

/** The binary documents of older word processors. */
export async function readWord97(bytes: Buffer): Promise<Layout> {
  const body = (await new WordExtractor().extract(bytes)).getBody();
  const markOf = word97Marks(bytes);
  const blocks: Block[] = [];
  for (const line of body.split('\n')) {
    const last = blocks.at(-1);
    // A tab ends each cell.
    if (line.endsWith('\t')) {
      const cells = line.slice(0, -1).split('\t');
      if (last?.kind === 'table') last.rows.push(cells);
      else blocks.push({ kind: 'table', rows: [cells] });
    } else if (line.trim()) {
      const mark = markOf(line);
      blocks.push({ kind: 'paragraph', text: line.trim(), ...(mark && { mark }) });
    }
  }
  return { sections: findHeadings([blocks]), pageSize: 'A4' };
}
