import { DOMParser, DOMSerializer, type Node, type Schema } from '@tiptap/pm/model';
import { fixedTables, withoutTrailingParagraphs } from './added-by-editor.ts';
import { canvasSchema } from './extensions.ts';
import { isBlock } from './flatten-cells.ts';
import { migrateCellFontWeight, prepareTables } from './read-tables.ts';

/** The one form of a canvas: equal documents have equal texts, and it is its own form. */
export function canonicalizeCanvasHtml(html: string): string {
  return htmlOf(readDocument(canvasSchema, html));
}

const written = new WeakMap<Node, string>();

/** Block by block, as all but a few are the same as at the last time. */
export function htmlOf(doc: Node): string {
  const container = document.implementation.createHTMLDocument('').createElement('div');
  const serializer = DOMSerializer.fromSchema(doc.type.schema);
  const htmlOfBlock = (block: Node) => {
    const known = written.get(block);
    if (known !== undefined) return known;
    container.replaceChildren(serializer.serializeNode(block, { document: container.ownerDocument }));
    written.set(block, container.innerHTML);
    return container.innerHTML;
  };
  return withoutTrailingParagraphs(doc).map(htmlOfBlock).join('');
}

export function readDocument(schema: Schema, html: string): Node {
  const container = parse(html);
  prepareTables(container);
  foldLineBreaks(container);
  const doc = DOMParser.fromSchema(schema).parse(container, { preserveWhitespace: true });
  return fixedTables(migrateCellFontWeight(doc));
}

/** Out of reach of the page: nothing in it loads or runs. */
function parse(html: string): HTMLElement {
  const text = html.trim() || '<p></p>';
  return new globalThis.DOMParser().parseFromString(text, 'text/html').body;
}

/** Line breaks in the markup mean nothing; blanks beside them neither. All other blanks are text. */
function foldLineBreaks(container: HTMLElement): void {
  const texts = document.createTreeWalker(container, NodeFilter.SHOW_TEXT);
  while (texts.nextNode()) {
    const text = texts.currentNode as Text;
    if (!/[\r\n]/.test(text.data) || text.parentElement?.closest('pre')) continue;
    const folded = text.data.replace(/[ \t\f]*[\r\n][ \t\f\r\n]*/g, '\n');
    const start = folded.startsWith('\n') && isAtEdge(text, 'previousSibling') ? 1 : 0;
    const end = folded.endsWith('\n') && isAtEdge(text, 'nextSibling') ? folded.length - 1 : folded.length;
    text.data = folded.slice(start, Math.max(start, end)).replaceAll('\n', ' ');
  }
}

/** No text stands before it (or after it) in the same line. */
function isAtEdge(text: globalThis.Node, side: 'previousSibling' | 'nextSibling'): boolean {
  for (let node: globalThis.Node | null = text; node && !isBlock(node); node = node.parentNode) {
    const neighbour = node[side];
    if (neighbour) return isBlock(neighbour) || neighbour.nodeName === 'BR';
  }
  return true;
}
