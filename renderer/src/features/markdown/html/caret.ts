import type { Element, ElementContent, Root } from 'hast';

/** Words go on in these; behind anything else the caret stands by itself. */
const flowing = [
  'p',
  'li',
  'ul',
  'ol',
  'blockquote',
  'h1',
  'h2',
  'h3',
  'h4',
  'h5',
  'h6',
  'strong',
  'em',
  'del',
];

/** Puts a caret behind the last word of a text that is being written. */
export function appendCaret({ className }: { className: string }) {
  return (tree: Root): void => {
    let place: Root | Element = tree;
    for (let last = lastOf(place); last && flowing.includes(last.tagName); last = lastOf(place)) place = last;
    const caret: Element = {
      type: 'element',
      tagName: 'span',
      properties: { className: [className] },
      children: [],
    };
    place.children.push(caret);
  };
}

function lastOf({ children }: Root | Element): Element | undefined {
  const last = (children as ElementContent[]).findLast(
    (child) => child.type !== 'text' || child.value.trim() !== '',
  );
  return last?.type === 'element' ? last : undefined;
}
