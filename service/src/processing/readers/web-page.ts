import { type Block, type Dialect, readMarkup } from '../markup-blocks.ts';
import { splitParagraph } from '../paragraphs.ts';
import { readOutRows } from '../table-rows.ts';
import type { Passage } from '../types.ts';

const html: Dialect = {
  isXml: false,
  paragraphs: new Set(
    'address article aside blockquote body caption dd div dl dt fieldset figcaption figure footer form h1 h2 h3 h4 h5 h6 header hr legend li main nav ol option p pre section summary title ul'.split(
      ' ',
    ),
  ),
  table: 'table',
  row: 'tr',
  cells: new Set(['td', 'th']),
  reachOf: (name, { colspan = 1, rowspan = 1 }) =>
    name === 'td' || name === 'th' ? { columns: Number(colspan), rows: Number(rowspan) } : undefined,
  lists: new Map([
    ['ul', false],
    ['ol', true],
  ]),
  spaces: new Set(['br', 'img']),
  ignored: new Set(['head', 'title', 'script', 'style', 'template', 'noscript', 'svg', 'iframe']),
  isHeading: (name) => /^h[1-6]$/.test(name),
};

export function readWebBlocks(source: string): Block[] {
  return readMarkup(source, html);
}

export function readWebPage(source: string): Passage[] {
  const place = { pageNumber: 1, place: { kind: 'page_text' } } as const;
  return readWebBlocks(source).flatMap((block): Passage[] =>
    block.kind === 'table'
      ? readOutRows(block.rows).map(({ index, ...row }) => ({ ...row, ...place }))
      : splitParagraph(block.text).map(({ text }, i) => ({
          text,
          ...(i === 0 && block.mark && { mark: block.mark }),
          isHeading: block.kind === 'heading',
          ...place,
        })),
  );
}
