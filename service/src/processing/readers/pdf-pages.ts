import { readFile, writeFile } from 'node:fs/promises';
import { createCanvas } from '@napi-rs/canvas';
import type { TextItem } from 'pdfjs-dist/types/src/display/api.js';
import { findQuotes } from '#shared/documents/quotes/find-quotes.ts';
import { regionsOf } from '#shared/documents/quotes/regions-of.ts';
import type { CitedPlace, Region } from '#shared/service-api/conversations.ts';
import { drawPage, openPdf } from './pdf.ts';

/** Sharp on a dense screen as well, in a pane that is as wide as a page. */
const PICTURE_DPI = 144;

/** A page on which something is cited. */
export interface CitedPage {
  page_number: number;
  regions: Region[];
}

export interface PagesOrder {
  path: string;
  places: readonly CitedPlace[];
}

/** Finds the cited places on the pages of a PDF. */
export async function findOnPages({ path, places }: PagesOrder): Promise<CitedPage[]> {
  await using opened = await openPdf(await readFile(path));
  const pages = Map.groupBy(places, ({ page_number }) => page_number);
  return await Promise.all(
    [...pages].map(async ([page_number, onPage]) => {
      const page = await opened.pdf.getPage(page_number);
      const { items, styles } = await page.getTextContent();
      const texts = items.filter((item): item is TextItem => 'str' in item);
      const pieces = texts.map(({ str }) => str);
      const regions = onPage.flatMap(({ highlight_quotes: quotes, highlight_regions: known }) =>
        known.length > 0
          ? known
          : regionsOf(findQuotes(pieces, quotes), texts, styles, page.getViewport({ scale: 1 }), measure),
      );
      return { page_number, regions };
    }),
  );
}

export interface PictureOrder {
  path: string;
  pageNumber: number;
  /** The path that the picture is written to. */
  target: string;
}

export async function drawPdfPage({ path, pageNumber, target }: PictureOrder): Promise<void> {
  await using opened = await openPdf(await readFile(path));
  const page = await opened.pdf.getPage(pageNumber);
  await writeFile(target, await drawPage(opened.pdf, page, PICTURE_DPI));
}

const context = createCanvas(1, 1).getContext('2d');

function measure(text: string, fontFamily: string): number {
  context.font = `100px ${fontFamily}`;
  return context.measureText(text).width;
}
