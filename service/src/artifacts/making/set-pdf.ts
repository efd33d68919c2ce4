import { rename } from 'node:fs/promises';
import { dirname } from 'node:path';
import type { Block } from '../../processing/markup-blocks.ts';
import { typesetPdf } from '../../processing/typesetting/typeset-pdf.ts';

/** Answers the number of pages. */
export async function setPdf(blocks: Block[], path: string): Promise<number> {
  const layout = { sections: [blocks], pageSize: 'A4' } as const;
  const { passages, renderedPdf } = await typesetPdf(layout, dirname(path));
  await rename(renderedPdf ?? '', path);
  return passages.at(-1)?.pageNumber ?? 1;
}
