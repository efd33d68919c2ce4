/*
 * Typesets sections with the target's folder at hand and renames the result to the path, replacing
 * a file there; the last passage gives the page count, or 1 without passages.
 */
import { rename } from 'node:fs/promises';
import { dirname } from 'node:path';
import type { Block } from '../../processing/markup-blocks.ts';
import { type Layout, typesetPdf } from '../../processing/typesetting/typeset-pdf.ts';

/** Answers the number of pages. */
export async function setPdf(
  sections: Block[][],
  path: string,
  pageSize: Layout['pageSize'] = 'A4',
): Promise<number> {
  const layout = { sections, pageSize };
  const { passages, renderedPdf } = await typesetPdf(layout, dirname(path));
  await rename(renderedPdf ?? '', path);
  return passages.at(-1)?.pageNumber ?? 1;
}
