import { createWriteStream, readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { join } from 'node:path';
import { finished } from 'node:stream/promises';
import { create, type Font } from 'fontkit';
import PDFDocument from 'pdfkit';
import type { Block } from './markup-blocks.ts';
import { splitParagraph } from './paragraphs.ts';
import { readOutRows } from './table-rows.ts';
import type { Passage, ProcessedDocument } from './types.ts';

const MARGIN = 56;
const CELL_PADDING = 5;
const sizes = { heading: 15, paragraph: 11, table: 10 };
const lineGap = 3;

/** Nobody asks about more, but a small file can unpack to any number. */
const MAX_PAGES = 3000;
/** With more of them a column is too narrow for words. */
const MAX_COLUMNS = 20;

const pageSizes = { A4: 'A4', slide: [720, 405] } satisfies Record<string, 'A4' | [number, number]>;

export interface Layout {
  /** Each begins a page of its own. */
  sections: readonly Block[][];
  pageSize: keyof typeof pageSizes;
}

/** Sets a document as a plain PDF and tells on which page everything came to stand. */
export async function typesetPdf(
  { sections, pageSize }: Layout,
  workDir: string,
): Promise<ProcessedDocument> {
  const pdf = new PDFDocument({
    size: pageSizes[pageSize],
    margin: MARGIN,
    font: openFont() as unknown as string,
    autoFirstPage: false,
  });
  const renderedPdf = join(workDir, 'rendered.pdf');
  const file = createWriteStream(renderedPdf);
  pdf.pipe(file);
  let pageNumber = 0;
  pdf.on('pageAdded', () => {
    if (++pageNumber > MAX_PAGES) throw new Error('The document is too long');
  });

  const passages = sections.flatMap((blocks) => {
    pdf.addPage();
    return blocks.flatMap((block) =>
      block.kind === 'table' ? setTable(block.rows) : setText(block.kind, block.text),
    );
  });
  pdf.end();
  await finished(file);
  return { passages, renderedPdf };

  function setText(kind: 'heading' | 'paragraph', text: string): Passage[] {
    const shown = breakable(text);
    pdf.fontSize(sizes[kind]);
    if (kind === 'heading' && pdf.y > MARGIN) pdf.moveDown(0.6);
    keepTogether(pdf.heightOfString(shown, { lineGap }));
    const place = { pageNumber, place: { kind: 'page_text' } } as const;
    pdf.text(shown, { lineGap }).moveDown(0.4);
    return splitParagraph(text).map((piece) => ({
      text: piece.text,
      isHeading: kind === 'heading',
      ...place,
    }));
  }

  function setTable(rows: string[][]): Passage[] {
    const columns = rows.reduce((most, { length }) => Math.max(most, length), 1);
    if (columns > MAX_COLUMNS) return readOutRows(rows).flatMap(({ text }) => setText('paragraph', text));
    const pages = rows.map((cells) => {
      setRow(cells, columns);
      return pageNumber;
    });
    pdf.x = MARGIN;
    pdf.moveDown(1);
    return readOutRows(rows).map(({ index, ...row }) => ({
      ...row,
      pageNumber: pages[index] ?? pageNumber,
      place: { kind: 'page_text' },
    }));
  }

  function setRow(row: string[], columns: number): void {
    const cells = row.map(breakable);
    const columnWidth = (pdf.page.width - 2 * MARGIN) / columns;
    const width = columnWidth - 2 * CELL_PADDING;
    pdf.fontSize(sizes.table);
    const heights = cells.map((text) => pdf.heightOfString(text, { width }));
    const height = Math.max(0, ...heights) + 2 * CELL_PADDING;
    keepTogether(height);
    const top = pdf.y;
    for (const [i, text] of cells.entries()) {
      pdf.text(text, MARGIN + i * columnWidth + CELL_PADDING, top + CELL_PADDING, { width });
    }
    pdf.y = top + height;
    pdf
      .moveTo(MARGIN, pdf.y)
      .lineTo(pdf.page.width - MARGIN, pdf.y)
      .lineWidth(0.5)
      .stroke('#bbb');
  }

  /** Begins a new page when what comes next would be torn apart, unless no page could hold it. */
  function keepTogether(height: number): void {
    const bottom = pdf.page.height - MARGIN;
    if (pdf.y + height > bottom && pdf.y > MARGIN) pdf.addPage();
  }
}

/** Looking for the place to break a long word takes time by the square of its length. */
function breakable(text: string): string {
  return text.replace(/\S{80}(?=\S)/g, '$&\u200b');
}

let opened: Font | undefined;

/** Opened once: taking a font apart costs more than setting a page with it. */
function openFont(): Font {
  const path = 'pretendard/dist/public/static/alternative/Pretendard-Regular.ttf';
  opened ??= create(readFileSync(createRequire(import.meta.url).resolve(path))) as Font;
  return opened;
}
