import { DOMParser, DOMSerializer, type Node, type Schema } from '@tiptap/pm/model';
import { fixedTables, withoutTrailingParagraphs } from './added-by-editor.ts';
import { canvasSchema } from './extensions.ts';
import { isBlock } from './flatten-cells.ts';
import { migrateCellFontWeight, prepareTables } from './read-tables.ts';

/** Converts HTML to the form in which canvases are stored. Equal documents have equal texts in this form. */
export function canonicalizeCanvasHtml(html: string): string {
  return htmlOf(readDocument(canvasSchema, html));
}

const written = new WeakMap<Node, string>();

/** Converts and caches each block by itself, since most blocks are the same as the last time. */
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

/** Parses into a separate document, in which nothing loads or runs. */
function parse(html: string): HTMLElement {
  const text = html.trim() || '<p></p>';
  return new globalThis.DOMParser().parseFromString(text, 'text/html').body;
}

/**
 * A line break in the markup becomes a space, together with the spaces around it, or nothing at the edge of a line. All
 * other spaces are text.
 */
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

/** Whether nothing comes before (or after) the text in the same line. */
function isAtEdge(text: globalThis.Node, side: 'previousSibling' | 'nextSibling'): boolean {
  for (let node: globalThis.Node | null = text; node && !isBlock(node); node = node.parentNode) {
    const neighbour = node[side];
    if (neighbour) return isBlock(neighbour) || neighbour.nodeName === 'BR';
  }
  return true;
}
