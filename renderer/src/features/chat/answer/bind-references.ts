import type { Root } from 'mdast';
import { visit } from 'unist-util-visit';

export const CITATION = 'cite:';

/** Keeps the number of a source on the same line as the word before it. */
export function bindReferences() {
  return (tree: Root) => {
    visit(tree, 'link', (link, index = 0, parent) => {
      const before = parent?.children[index - 1];
      if (link.url.startsWith(CITATION) && before?.type === 'text') {
        before.value = before.value.replace(/(?<=\S) $/, '\u00a0');
      }
    });
  };
}
