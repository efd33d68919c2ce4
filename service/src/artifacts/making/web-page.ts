import { html } from 'hono/html';
import { type Block, markedText } from '../../processing/markup-blocks.ts';
import { type Content, withTitle } from './content.ts';

const style = `
  body { max-width: 45em; margin: 2em auto; padding: 0 1em; font: 16px/1.6 system-ui, sans-serif; }
  table { border-collapse: collapse; }
  td { padding: 0.4em 0.8em; border: 1px solid #ccc; }
`;

export async function toWebPage(content: Content): Promise<string> {
  const page = await html`<!doctype html>
<html>
<head>
<meta charset="utf-8">
<title>${content.title}</title>
<style>${style}</style>
</head>
<body>
${withTitle(content).map(toElement)}
</body>
</html>
`;
  return page.toString();
}

function toElement(block: Block, index: number) {
  if (index === 0 && block.kind === 'heading') return html`<h1>${block.text}</h1>\n`;
  if (block.kind !== 'table') {
    return block.kind === 'heading' ? html`<h2>${block.text}</h2>\n` : html`<p>${markedText(block)}</p>\n`;
  }
  const rows = block.rows.map((cells) => html`<tr>${cells.map((cell) => html`<td>${cell}</td>`)}</tr>\n`);
  return html`<table>\n${rows}</table>\n`;
}
