import { asHtml } from '../../canvases/document/canvas-document.ts';
import { type Content, withTitle } from './content.ts';

/** A text in the form in which the editor of canvases writes it, block by block. */
export function toCanvasBlocks(content: Content): string[] {
  return withTitle(content).map((block, i) => {
    if (block.kind === 'table') return toTable(block.rows);
    const tag = block.kind === 'paragraph' ? 'p' : i === 0 ? 'h1' : 'h2';
    return `<${tag}>${asHtml(block.text)}</${tag}>`;
  });
}

function toTable(rows: readonly string[][]): string {
  const lines = rows.map((cells) => cells.map((cell) => `<td><p>${asHtml(cell)}</p></td>`).join(''));
  return `<table><tbody>${lines.map((line) => `<tr>${line}</tr>`).join('')}</tbody></table>`;
}
