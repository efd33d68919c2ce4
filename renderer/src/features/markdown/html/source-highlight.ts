import type { Element, ElementContent, Root, RootContent, Text } from 'hast';
import type { CodeUnitRange } from '../text-ranges.ts';

const blockTags = new Set('p li h1 h2 h3 h4 h5 h6 pre blockquote dt dd caption figcaption'.split(' '));

/**
 * Marks what the cited ranges of the source have become: the row of a table or the block that a range lies in, and in
 * a block the very words, where they stand in the source as they are shown.
 */
export function citationSourceHighlight(cited: readonly CodeUnitRange[]) {
  return (tree: Root) => {
    const chosen = new Set<Element>();
    choose(tree, []);
    for (const element of chosen) {
      element.properties.dataCitationSourceHighlight = '';
      if (element.tagName !== 'tr') markWords(element, cited);
    }

    function choose(node: Root | Element, ancestors: readonly Element[]): void {
      const overlapping = elementsWithin(node).filter((element) => overlaps(element, cited));
      const path = node.type === 'element' ? [node, ...ancestors] : ancestors;
      for (const element of overlapping) choose(element, path);
      if (overlapping.length > 0 || node.type !== 'element') return;
      const row = path.find(({ tagName }) => tagName === 'tr');
      chosen.add(row ?? path.find(({ tagName }) => blockTags.has(tagName)) ?? node);
    }
  };
}

/** The parser adds elements that the source leaves out; these have no place in it, and count as what is in them. */
function elementsWithin(node: Root | Element): Element[] {
  return (node.children as RootContent[]).flatMap((child) => {
    if (child.type !== 'element') return [];
    return child.position ? [child] : elementsWithin(child);
  });
}

function overlaps({ position }: Element | Text, ranges: readonly CodeUnitRange[]): boolean {
  const [start, end] = [position?.start.offset, position?.end.offset];
  if (start === undefined || end === undefined) return false;
  return ranges.some((range) => range.start < end && range.end > start);
}

function markWords(element: Element, ranges: readonly CodeUnitRange[]): void {
  element.children = element.children.flatMap((child) => {
    if (child.type === 'text' && overlaps(child, ranges)) return splitText(child, ranges);
    if (child.type === 'element' && child.tagName !== 'code') markWords(child, ranges);
    return [child];
  });
}

function splitText(text: Text, ranges: readonly CodeUnitRange[]): ElementContent[] {
  const start = text.position?.start.offset ?? 0;
  const end = text.position?.end.offset ?? 0;
  // Escapes make the source longer than the text: then there is no telling which words are meant.
  if (end - start !== text.value.length) return [markOf(text.value)];
  const parts: ElementContent[] = [];
  let done = 0;
  for (const range of ranges) {
    const [from, to] = [Math.max(range.start - start, done), Math.min(range.end - start, text.value.length)];
    if (to <= from) continue;
    if (from > done) parts.push({ type: 'text', value: text.value.slice(done, from) });
    parts.push(markOf(text.value.slice(from, to)));
    done = to;
  }
  if (done < text.value.length) parts.push({ type: 'text', value: text.value.slice(done) });
  return parts;
}

function markOf(value: string): Element {
  return {
    type: 'element',
    tagName: 'mark',
    properties: { dataPassage: '' },
    children: [{ type: 'text', value }],
  };
}
