import { asMarkdown } from '../../answers/answer-text.ts';
import { type Block, BULLET, markedText } from '../../processing/markup-blocks.ts';
import { type Content, withTitle } from './content.ts';

export function toMarkdown(content: Content): string {
  const parts = withTitle(content).map((block, i) => {
    if (block.kind === 'table') return markdownTable(block.rows);
    const mark = block.kind === 'paragraph' ? '' : i === 0 ? '# ' : '## ';
    const item = block.mark === BULLET ? '- ' : block.mark ? `${block.mark} ` : '';
    return mark + item + asMarkdown(block.text);
  });
  return `${parts.join('\n\n')}\n`;
}

function markdownTable(rows: readonly string[][]): string {
  const [head = '', ...others] = rows.map((cells) => `| ${cells.map(asMarkdown).join(' | ')} |`);
  return [head, `|${' --- |'.repeat(rows[0]?.length ?? 1)}`, ...others].join('\n');
}

export function toPlainText(content: Content): string {
  const textOf = (block: Block) =>
    block.kind === 'table' ? block.rows.map((cells) => cells.join('\t')).join('\n') : markedText(block);
  return `${withTitle(content).map(textOf).join('\n\n')}\n`;
}
