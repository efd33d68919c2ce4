import type { Element, Root } from 'hast';
import { visit } from 'unist-util-visit';

const textBlocks = new Set('p h1 h2 h3 h4 h5 h6 pre li dt dd tr'.split(' '));
const isParagraph = (node: { type: string }) => isElement(node) && node.tagName === 'p';

/** Puts the number of its line in the source before each block, as an element that has no text of its own. */
export function numberLines(firstLine: number) {
  return (tree: Root) => {
    let last = 0;
    visit(tree, 'element', (element) => {
      const line = element.position && firstLine + element.position.start.line - 1;
      if (!textBlocks.has(element.tagName) || !line || line === last) return;
      if (element.children.some(isParagraph)) return;
      last = line;
      const place = element.tagName === 'tr' ? element.children.find(isElement) : element;
      place?.children.unshift({
        type: 'element',
        tagName: 'span',
        properties: { dataLine: line, ariaHidden: 'true' },
        children: [],
      });
    });
  };
}

function isElement(node: { type: string }): node is Element {
  return node.type === 'element';
}
