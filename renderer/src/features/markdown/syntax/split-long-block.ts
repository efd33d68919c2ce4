export interface LongBlock {
  kind: 'table' | 'paragraph';
  parts: readonly BlockPart[];
}

interface BlockPart {
  text: string;
  /** Where it would begin in the block for its own lines to stand where they do. */
  start: number;
}

const PART_LENGTH = 1000;
const LONG_TABLE = 2 * PART_LENGTH;
/** Nobody writes such a paragraph by hand: it is a log. */
const LONG_PARAGRAPH = 10 * PART_LENGTH;

const tableRow = /^ {0,3}\|/;
const delimiterRow = /^ {0,3}\|(?:\s*:?-+:?\s*\|)+\s*$/;
/** A line that begins something else than a paragraph, or that makes a heading of the lines before it. */
const beginsBlock = /^(?:\s*(?:[>#|<=]|`{3}|~{3}|\$\$|[-*+](?:\s|$)|[-*_]{3}|\d{1,9}[.)](?:\s|$))| {4}|\t|$)/;

/**
 * The lines of a long table or paragraph in groups that can be parsed one by one, so that only the last changes while
 * the block grows. Each group of a table has the header before its rows. An emphasis that goes on from one group of a
 * paragraph to the next shows its signs. Nothing for other blocks.
 */
export function splitLongBlock(block: string): LongBlock | undefined {
  if (block.length < LONG_TABLE) return undefined;
  const lines = block.trimEnd().split('\n');
  const [header, delimiter = '', ...rows] = lines;
  if (delimiterRow.test(delimiter) && lines.every((line) => tableRow.test(line))) {
    return { kind: 'table', parts: groupLines(rows, `${header}\n${delimiter}\n`) };
  }
  if (block.length < LONG_PARAGRAPH || lines.some((line) => beginsBlock.test(line))) return undefined;
  return { kind: 'paragraph', parts: groupLines(lines, '') };
}

function groupLines(lines: readonly string[], head: string): BlockPart[] {
  const parts: BlockPart[] = [];
  let text = head;
  let start = 0;
  for (const line of lines) {
    text += `${line}\n`;
    if (text.length - head.length < PART_LENGTH) continue;
    parts.push({ text, start });
    start += text.length - head.length;
    text = head;
  }
  return text === head ? parts : [...parts, { text, start }];
}
