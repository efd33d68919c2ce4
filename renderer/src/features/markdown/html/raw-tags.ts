import type { Element, ElementContent, Root, RootContent } from 'hast';
import type {} from 'mdast-util-to-hast';

/** Tags that models write into answers, and that cannot do more than shape a word or a line. */
export const pairedTags = new Set(
  'b strong i em u s del ins mark small sub sup kbd code q cite abbr span'.split(' '),
);
const voidTags = new Set(['br', 'wbr']);

const openingTag = /^<([a-z]+)(?:\s[^>]*)?\/?>$/i;
const closingTag = /^<\/([a-z]+)\s*>$/i;

/** Makes elements of harmless tags where raw HTML is not parsed. Their attributes go; other tags stay text. */
export function pairRawHtmlTags() {
  return (tree: Root) => pairWithin(tree);
}

function pairWithin(parent: Root | Element): void {
  const children = parent.children as RootContent[];
  const unclosed = new Set<string>();
  for (let index = 0; index < children.length; index++) {
    const tag = tagOf(children[index], openingTag);
    if (tag && voidTags.has(tag)) children[index] = makeElement(tag, []);
    if (!tag || !pairedTags.has(tag) || unclosed.has(tag)) continue;
    const end = findClosing(children, tag, index + 1);
    if (end === -1) {
      unclosed.add(tag);
      continue;
    }
    const between = children.slice(index + 1, end) as ElementContent[];
    children.splice(index, end - index + 1, makeElement(tag, between));
  }
  for (const child of children) if (child.type === 'element') pairWithin(child);
}

function findClosing(nodes: readonly RootContent[], tag: string, start: number): number {
  for (let index = start; index < nodes.length; index++) {
    if (tagOf(nodes[index], closingTag) === tag) return index;
  }
  return -1;
}

function tagOf(node: RootContent | undefined, pattern: RegExp): string | undefined {
  return node?.type === 'raw' ? pattern.exec(node.value)?.[1]?.toLowerCase() : undefined;
}

function makeElement(tagName: string, children: ElementContent[]): Element {
  return { type: 'element', tagName, properties: {}, children };
}
