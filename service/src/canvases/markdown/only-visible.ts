import type { Nodes } from 'mdast';
import { EXIT, visit } from 'unist-util-visit';
import { readRichText } from '../export/rich-text.ts';
import { toMarkdown } from '../export/to-markdown.ts';
import { markdownParser, markdownToHtml } from './markdown-to-html.ts';

/** A picture beside the text. Others are asked for where they lie, and their addresses may tell what an agent has read. */
const NEARBY = /^\w[\w ./-]*$/;
/** All but those that join letters and pictures of some scripts. */
const UNSEEN = /(?!\u200c|\u200d|\ufe0f)\p{Default_Ignorable_Code_Point}/gu;
/** Programs differ in what they take for a tag. */
const TAG = /<[a-z!/?]/i;

/**
 * Without what readers don't see: a misled model could leave itself notes there, or send something out. A text that has
 * nothing of that stays as it was written.
 */
export function onlyVisible(written: string): string {
  const markdown = written.replace(UNSEEN, '');
  let isAllSeen = true;
  visit(markdownParser.parse(markdown), (node) => {
    isAllSeen = isSeen(node);
    return isAllSeen || EXIT;
  });
  if (isAllSeen) return markdown;
  // A blank before a picture that is gone would be kept as such.
  return toMarkdown(readRichText(markdownToHtml(markdown).join(''))).replace(/&#x20;$/gm, '');
}

function isSeen(node: Nodes): boolean {
  switch (node.type) {
    case 'image':
      return NEARBY.test(node.url) && !node.title;
    case 'link':
      return !node.title;
    case 'code':
      return !node.meta;
    case 'html':
      return /^<br\s*\/?>$/i.test(node.value);
    case 'text':
      return !TAG.test(node.value);
    case 'imageReference':
    case 'definition':
    case 'footnoteDefinition':
      return false;
    default:
      return true;
  }
}
