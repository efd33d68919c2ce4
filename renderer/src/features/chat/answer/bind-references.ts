import type { Link, PhrasingContent, Root } from 'mdast';
import { visit } from 'unist-util-visit';

export const CITATION = 'cite:';

const isCitation = (node: PhrasingContent | undefined): node is Link =>
  node?.type === 'link' && node.url.startsWith(CITATION);

/**
 * Makes one link of the numbers of neighbouring sources, and keeps it on the same line as the word before it. Its
 * address names all of them.
 */
export function bindReferences() {
  return (tree: Root) => {
    visit(tree, 'link', (link, index = 0, parent) => {
      if (!isCitation(link) || !parent) return;
      const siblings = parent.children as PhrasingContent[];
      for (;;) {
        const [between, next] = siblings.slice(index + 1, index + 3);
        const isApart = between?.type === 'text' && /^[\s,]*$/.test(between.value);
        const neighbour = isApart ? next : between;
        if (!isCitation(neighbour)) break;
        link.url += `,${neighbour.url.slice(CITATION.length)}`;
        link.children.push({ type: 'text', value: ', ' }, ...neighbour.children);
        siblings.splice(index + 1, isApart ? 2 : 1);
      }
      const before = siblings[index - 1];
      if (before?.type === 'text') before.value = before.value.replace(/(?<=\S) $/, '\u00a0');
    });
  };
}
