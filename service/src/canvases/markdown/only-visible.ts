import type { Nodes, Root } from 'mdast';
import { visit } from 'unist-util-visit';
import { markdownParser } from './markdown-to-html.ts';

/** A picture beside the text. Others are asked for where they lie, and their addresses may tell what an agent has read. */
const NEARBY = /^\w[\w ./-]*$/;

/** All but those that join letters and pictures of some scripts. */
const UNSEEN = /(?!\u200c|\u200d|\ufe0f)\p{Default_Ignorable_Code_Point}/gu;
/** Programs differ in what they take for a tag. */
const TAG = /(?<!\\)(?:\\\\)*<(?=[a-z!/?])/gi;

/** Without what readers don't see: a misled model could leave itself notes there, or send something out. */
export function onlyVisible(written: string): string {
  const markdown = written.replace(UNSEEN, '');
  const root = markdownParser.parse(markdown);
  const addresses = addressesIn(root);
  const cuts: { start: number; end: number; text: string }[] = [];
  const replace = (node: Nodes, text: string, start = startOf(node)) =>
    cuts.push({ start, end: endOf(node), text });
  visit(root, (node) => {
    const last = 'children' in node ? node.children.at(-1) : undefined;
    if (node.type === 'image' && (node.title || !NEARBY.test(node.url))) replace(node, node.alt ?? '');
    if (node.type === 'imageReference') replace(node, node.alt ?? '');
    if (node.type === 'definition') replace(node, '');
    if (node.type === 'html' && !/^<br\s*\/?>$/i.test(node.value))
      replace(node, node.value.replace(/<!--[\s\S]*?(?:-->|$)|<[^>]*(?:>|$)/g, ''));
    if (node.type === 'link' && node.title && last) replace(node, `](${node.url})`, endOf(last));
    if (node.type === 'linkReference' && last)
      replace(node, `](${addresses.get(node.identifier)})`, endOf(last));
    if (node.type === 'text') {
      for (const { index, 0: found } of markdown.slice(startOf(node), endOf(node)).matchAll(TAG)) {
        const start = startOf(node) + index + found.length - 1;
        cuts.push({ start, end: start, text: '\\' });
      }
    }
    if (node.type === 'code' && node.meta) {
      const start = markdown.indexOf(node.meta, startOf(node));
      cuts.push({ start, end: start + node.meta.length, text: '' });
    }
  });
  if (cuts.length === 0) return markdown;
  const left = cuts
    .toSorted((one, other) => other.start - one.start)
    .reduce(
      (text, { start, end, text: visible }) => text.slice(0, start) + visible + text.slice(end),
      markdown,
    );
  // What stood on both sides of a cut may be a tag now.
  return onlyVisible(left);
}

function addressesIn(root: Root): ReadonlyMap<string, string> {
  const addresses = new Map<string, string>();
  visit(root, 'definition', ({ identifier, url }) => void addresses.set(identifier, url));
  return addresses;
}

const startOf = ({ position }: Nodes) => position?.start.offset ?? 0;
const endOf = ({ position }: Nodes) => position?.end.offset ?? 0;
