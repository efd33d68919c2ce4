/*
 * Turns the cited places of a document back into the text that stands there, one string for each
 * place in the same order. The first place decides the way for all of them: byte ranges are cut
 * from the decoded text, cell ranges from the sheets, and regions of images and PDFs are cut out,
 * enlarged and recognized again. PDF pages without regions give their statements, and what is left
 * is read as a web page.
 */
import { readFile } from 'node:fs/promises';
import { createCanvas, loadImage } from '@napi-rs/canvas';
import type { CitedPlace, Region } from '#shared/service-api/conversations.ts';
import { decodeText } from '#shared/service-api/decode-text.ts';
import { kindOf } from '../document-kinds.ts';
import { startRecognizer } from '../readers/image.ts';
import { drawPage, openPdf, readStatements } from '../readers/pdf.ts';
import { readWebPage } from '../readers/web-page.ts';
import { type DocumentFile, type Passage, quotesOf } from '../types.ts';
import { readSheetsOf } from './read-excerpt.ts';

export interface CitedOrder {
  file: DocumentFile;
  /** The path of the PDF that is shown in place of the file. */
  renderedPdf?: string;
  places: readonly CitedPlace[];
}

/** Letters that are read a second time are read larger, so that the same mistake is not made twice. */
const ENLARGED = 2;
/** Around what is cut out, as a share of its height. */
const MARGIN = 0.5;

/** Reads what stands at each of the places, out of the document itself. */
export async function readCited({ file, renderedPdf, places }: CitedOrder): Promise<string[]> {
  // A rendered PDF replaces the file in both kind and bytes, and the two have to change together.
  const kind = renderedPdf ? 'pdf' : kindOf(file.filename, file.contentType);
  const bytes = await readFile(renderedPdf ?? file.path);
  const [first] = places;
  if (first?.text_ranges) {
    // The ranges count bytes of UTF-8, not characters, so the text goes back into a buffer: in
    // "é1" the "1" is byte 2, and its range ends before byte 3.
    const text = Buffer.from(decodeText(bytes));
    return places.map(({ text_ranges: ranges = [] }) =>
      ranges.map(({ start_byte, end_byte }) => text.toString('utf8', start_byte, end_byte)).join('\n'),
    );
  }
  if (first?.cell_range) {
    const sheets = readSheetsOf(file, bytes);
    return places.map(({ cell_range: cells }) => {
      const rows = sheets.find(({ name }) => name === cells?.sheet_name)?.rows ?? [];
      // Rows count from 1 and the last one is included: 2 to 4 becomes slice(1, 4). Without an end
      // the rest of the sheet is taken, and an unknown sheet gives an empty string.
      return rows
        .slice((cells?.row_start ?? 1) - 1, cells?.row_end)
        .flat()
        .join('\n');
    });
  }
  if (kind === 'image') return await recognizeAgain(file, places, () => bytes);
  if (kind === 'pdf') {
    // The PDF is closed when this block is left, so the returns in it have to await their pages
    // first.
    await using opened = await openPdf(bytes);
    const { pdf } = opened;
    if (first?.highlight_regions.length)
      return await recognizeAgain(file, places, async (page) => drawPage(pdf, await pdf.getPage(page)));
    return await Promise.all(
      places.map(async ({ page_number }) => textOf(await readStatements(await pdf.getPage(page_number)))),
    );
  }
  const text = textOf(readWebPage(decodeText(bytes)));
  return places.map(() => text);
}

function textOf(passages: readonly Passage[]): string {
  // What is typed into a form is only in the text.
  return passages.flatMap((passage) => (passage.onPage ? passage.text : quotesOf(passage))).join('\n');
}

async function recognizeAgain(
  { workDir }: DocumentFile,
  places: readonly CitedPlace[],
  pictureOf: (page: number) => Buffer | Promise<Buffer>,
): Promise<string[]> {
  // One recognizer serves all places, one after another, and is disposed of after the last.
  await using recognizer = await startRecognizer(workDir);
  const texts: string[] = [];
  for (const { page_number: page, highlight_regions: regions } of places) {
    const passages = await recognizer.read(await cutOut(await pictureOf(page), regions), page);
    texts.push(textOf(passages));
  }
  return texts;
}

async function cutOut(picture: Buffer, regions: readonly Region[]): Promise<Buffer> {
  const image = await loadImage(picture);
  // Regions are shares of the picture's size, and one box is cut around all of them. A region at x
  // 0.2, y 0.4, 0.3 wide and 0.04 high has a margin of 0.02, so the box reaches from 0.18 to 0.52
  // across and from 0.38 to 0.46 down.
  const margin = MARGIN * Math.max(...regions.map(({ height }) => height));
  const left = Math.max(0, Math.min(...regions.map(({ x }) => x)) - margin) * image.width;
  const top = Math.max(0, Math.min(...regions.map(({ y }) => y)) - margin) * image.height;
  const right = Math.min(1, Math.max(...regions.map(({ x, width }) => x + width)) + margin) * image.width;
  const bottom = Math.min(1, Math.max(...regions.map(({ y, height }) => y + height)) + margin) * image.height;
  const [width, height] = [right - left, bottom - top];
  // Rounded up, as a canvas has whole pixels: a cut of 100.2 by 40 becomes 201 by 80.
  const canvas = createCanvas(Math.ceil(width * ENLARGED), Math.ceil(height * ENLARGED));
  canvas.getContext('2d').drawImage(image, left, top, width, height, 0, 0, canvas.width, canvas.height);
  return await canvas.encode('png');
}
