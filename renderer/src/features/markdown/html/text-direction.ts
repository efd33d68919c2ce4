import type { Root } from 'hast';
import { SKIP, visit } from 'unist-util-visit';

const BLOCKS = new Set('p h1 h2 h3 h4 h5 h6 ul ol dl blockquote table caption summary'.split(' '));

/** Lets each block be read from the side where its own script begins, with all that is in it. */
export function followTextDirection() {
  return (tree: Root) =>
    visit(tree, 'element', ({ tagName, properties }) => {
      if (!BLOCKS.has(tagName)) return;
      properties.dir ??= 'auto';
      return SKIP;
    });
}
