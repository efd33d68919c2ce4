/*
 * Makes headings of paragraphs that look like some, except bulleted ones.
 */
import { type Block, BULLET } from '../markup-blocks.ts';
import { looksLikeHeading } from '../paragraphs.ts';

/** Many writers only make their headings look like some. */
export function findHeadings(sections: Block[][]): Block[][] {
  // One heading in any section is enough to leave all sections as they are.
  if (sections.flat().some(({ kind }) => kind === 'heading')) return sections;
  return sections.map((blocks) =>
    blocks.map((block) =>
      block.kind === 'paragraph' && block.mark !== BULLET && looksLikeHeading(block.text)
        ? { ...block, kind: 'heading' }
        : block,
    ),
  );
}
