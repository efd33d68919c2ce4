import type { RootContent } from 'mdast';
import { toString as textOf } from 'mdast-util-to-string';
import remarkGfm from 'remark-gfm';
import remarkParse from 'remark-parse';
import { unified } from 'unified';

export type Block =
  | { kind: 'heading'; level: number; text: string }
  | { kind: 'paragraph' | 'item'; text: string }
  | { kind: 'table'; rows: string[][] };

/** What office documents are made of, out of a markdown text. */
export function blocksOf(markdown: string): Block[] {
  return unified().use(remarkParse).use(remarkGfm).parse(markdown).children.flatMap(blocksIn);
}

function blocksIn(node: RootContent): Block[] {
  switch (node.type) {
    case 'heading':
      return [{ kind: 'heading', level: node.depth, text: textOf(node) }];
    case 'list':
      return node.children.map((item, i) => ({
        kind: 'item',
        text: `${node.ordered ? `${i + 1}.` : '•'} ${textOf(item)}`,
      }));
    case 'table':
      return [{ kind: 'table', rows: node.children.map((row) => row.children.map((cell) => textOf(cell))) }];
    default:
      return [{ kind: 'paragraph', text: textOf(node) }];
  }
}

/** Text to stand in XML. */
export function escapeXml(text: string): string {
  return text.replace(/[&<>"]/g, (character) => `&#${character.codePointAt(0)};`);
}
