import { copyFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { join } from 'node:path';
import { imageSize } from 'image-size';
import { createWorker, type Line, OEM, PSM } from 'tesseract.js';
import { type PageLine, readLines } from '../page-layout/page-lines.ts';
import type { Passage } from '../types.ts';
import { UnreadableDocument } from '../unreadable-document.ts';

const languages = ['kor', 'eng'];
/** Below this, in percent, letters are guessed out of lines and specks. */
const MIN_CONFIDENCE = 50;
/** Each takes four bytes or more, however small the file is. */
const MAX_PIXELS = 100_000_000;

export async function readImage(bytes: Buffer, workDir: string): Promise<Passage[]> {
  const { width, height } = imageSize(bytes);
  if (width * height > MAX_PIXELS) throw new UnreadableDocument('DocumentTooLarge');
  await using recognizer = await startRecognizer(workDir);
  return await recognizer.read(bytes, 1);
}

export type Recognizer = Awaited<ReturnType<typeof startRecognizer>>;

/** Reads the letters in pictures. */
export async function startRecognizer(workDir: string) {
  await Promise.all(languages.map((language) => copyLanguage(language, workDir)));
  const worker = await createWorker(languages, OEM.LSTM_ONLY, {
    langPath: workDir,
    cacheMethod: 'none',
    // Failures reach whoever waits for the result.
    errorHandler: () => {},
  });
  await worker.setParameters({ tessedit_pageseg_mode: PSM.SINGLE_COLUMN, debug_file: '/dev/null' });
  return {
    async read(picture: Buffer, pageNumber: number): Promise<Passage[]> {
      const { data } = await worker.recognize(picture, {}, { blocks: true, tsv: true });
      // The first line of the table is the page: level, numbers, then left, top, width and height.
      const [width = 1, height = 1] = (data.tsv ?? '').split('\t').slice(8, 10).map(Number);
      const lines = (data.blocks ?? [])
        .flatMap(({ paragraphs }) => paragraphs.flatMap((paragraph) => paragraph.lines))
        .filter(({ confidence }) => confidence >= MIN_CONFIDENCE)
        .flatMap(toPageLine);
      return readLines(lines).map(({ boxes, ...statement }) => {
        const regions = boxes.map((box) => ({
          x: box.x / width,
          y: box.y / height,
          width: box.width / width,
          height: box.height / height,
        }));
        return { ...statement, pageNumber, place: { kind: 'image_region', regions } };
      });
    },
    async [Symbol.asyncDispose]() {
      await worker.terminate();
    },
  };
}

/** Rulers of tables are read as bars, their columns are set apart by several blanks. */
function toPageLine({ text, bbox }: Line): PageLine[] {
  const cells = text.split(/\s*\|\s*|\s{3,}/).filter((cell) => /[\p{L}\p{N}]/u.test(cell));
  if (cells.length === 0) return [];
  const box = { x: bbox.x0, y: bbox.y0, width: bbox.x1 - bbox.x0, height: bbox.y1 - bbox.y0 };
  return [{ ...box, cells: cells.map((cell) => cell.trim()), text: cells.join(' ').trim() }];
}

/** The recogniser looks for all its languages in one folder. */
async function copyLanguage(language: string, folder: string): Promise<void> {
  const name = `${language}.traineddata.gz`;
  const { resolve } = createRequire(import.meta.url);
  await copyFile(resolve(`@tesseract.js-data/${language}/4.0.0_best_int/${name}`), join(folder, name));
}
