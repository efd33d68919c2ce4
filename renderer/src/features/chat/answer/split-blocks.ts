import { pairedTags } from '#renderer/features/markdown/html/raw-tags.ts';
import { splitSections } from '#renderer/features/markdown/syntax/split-sections.ts';

interface AnswerBlock {
  /** Where it begins in the answer. */
  start: number;
  text: string;
}

const heading = /^#{1,6}\s/;
const citation = /\[([^\]]+)\]\(cite:([^)\s]+)\)/g;

/** Cuts an answer at the headings behind which something is cited that stands before them. */
export function splitBlocks(content: string): AnswerBlock[] {
  const blocks: (AnswerBlock & { definitions: string })[] = [];
  for (const section of splitSections(content, { sectionLength: 0, htmlElements: pairedTags })) {
    const last = blocks.at(-1);
    if (!last || (heading.test(section.text) && referencesIn(last.text).length > 0))
      blocks.push({ ...section });
    else {
      last.text += section.text;
      last.definitions += section.definitions;
    }
  }
  return blocks.map(({ start, text, definitions }) => ({ start, text: text + definitions }));
}

/** The sources that a text cites, in the order of their first references. */
export function referencesIn(text: string): { refId: string; number: string }[] {
  const numbers = new Map<string, string>();
  for (const [, number = '', refId = ''] of text.matchAll(citation)) {
    if (!numbers.has(refId)) numbers.set(refId, number);
  }
  return [...numbers].map(([refId, number]) => ({ refId, number }));
}
