import { createWriteStream, readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { finished } from 'node:stream/promises';
import { create, type Font } from 'fontkit';
import PDFDocument from 'pdfkit';
import type { Block } from './markup-blocks.ts';
import { splitParagraph } from './paragraphs.ts';
import { readOutRows } from './table-rows.ts';
import type { Passage } from './types.ts';

const MARGIN = 56;
const CELL_PADDING = 5;
const sizes = { heading: 15, paragraph: 11, table: 10 };
const lineGap = 3;

export type PageSize = 'A4' | 'slide';
const pageSizes: Record<PageSize, 'A4' | [number, number]> = { A4: 'A4', slide: [720, 405] };

/** Sets each section on pages of its own and tells on which page everything came to stand. */
export async function typesetPdf(
  sections: readonly Block[][],
  pageSize: PageSize,
  path: string,
): Promise<Passage[]> {
  const pdf = new PDFDocument({
    size: pageSizes[pageSize],
    margin: MARGIN,
    font: openFont() as unknown as string,
    autoFirstPage: false,
  });
  const file = createWriteStream(path);
  pdf.pipe(file);
  let pageNumber = 0;
  pdf.on('pageAdded', () => pageNumber++);

  const passages = sections.flatMap((blocks) => {
    pdf.addPage();
    return blocks.flatMap((block): Passage[] => {
      if (block.kind === 'table') return setTable(block.rows);
      pdf.fontSize(sizes[block.kind]);
      if (block.kind === 'heading' && pdf.y > MARGIN) pdf.moveDown(0.6);
      keepTogether(pdf.heightOfString(block.text, { lineGap }));
      const place = { pageNumber, place: { kind: 'page_text' } } as const;
      pdf.text(block.text, { lineGap }).moveDown(0.4);
      const isHeading = block.kind === 'heading';
      return splitParagraph(block.text).map(({ text }) => ({ text, isHeading, ...place }));
    });
  });
  pdf.end();
  await finished(file);
  return passages;

  function setTable(rows: string[][]): Passage[] {
    const columns = rows.reduce((most, { length }) => Math.max(most, length), 1);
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

  function setRow(cells: string[], columns: number): void {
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

let opened: Font | undefined;

/** Opened once: taking a font apart costs more than setting a page with it. */
function openFont(): Font {
  const path = 'pretendard/dist/public/static/alternative/Pretendard-Regular.ttf';
  opened ??= create(readFileSync(createRequire(import.meta.url).resolve(path))) as Font;
  return opened;
}
