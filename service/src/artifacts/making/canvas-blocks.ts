import { asHtml } from '../../canvases/document/canvas-document.ts';
import { BULLET, markedText } from '../../processing/markup-blocks.ts';
import { type Content, withTitle } from './content.ts';

/** A text in the form in which the editor of canvases writes it, block by block. */
export function toCanvasBlocks(content: Content): string[] {
  const written: string[] = [];
  for (const [i, block] of withTitle(content).entries()) {
    if (block.kind === 'table') written.push(toTable(block.rows));
    else if (block.mark === BULLET) {
      const list = written.at(-1)?.startsWith('<ul>') ? written.pop() : '<ul></ul>';
      written.push(`${list?.slice(0, -'</ul>'.length)}<li><p>${asHtml(block.text)}</p></li></ul>`);
    } else {
      const tag = block.kind === 'paragraph' ? 'p' : i === 0 ? 'h1' : 'h2';
      written.push(`<${tag}>${asHtml(markedText(block))}</${tag}>`);
    }
  }
  return written;
}

function toTable(rows: readonly string[][]): string {
  const lines = rows.map((cells) => cells.map((cell) => `<td><p>${asHtml(cell)}</p></td>`).join(''));
  return `<table><tbody>${lines.map((line) => `<tr>${line}</tr>`).join('')}</tbody></table>`;
}
