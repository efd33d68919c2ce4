import { type Unzipped, unzipSync, zipSync } from 'fflate';

const MAX_UNPACKED_BYTES = 512 * 1024 * 1024;

/** Nobody sees these in the grid, and the readers stumble over some. */
const UNSEEN =
  /(^|\/)(media|drawings|charts|embeddings|tables|externalLinks|customXml|docProps|printerSettings)\/|(comments\d*\.\w+|vbaProject\.bin|\/)$/i;

/** Of a file that holds more than can be shown. */
export class WorkbookTooLarge extends Error {
  override readonly name = 'WorkbookTooLarge';
}

export type WorkbookParts = Unzipped;

/** The files of a zipped workbook. One that would unpack to an outrageous size is refused before it does. */
export function unpackWorkbook(bytes: Uint8Array): WorkbookParts {
  let total = 0;
  return unzipSync(bytes, {
    filter({ name, originalSize }) {
      if (UNSEEN.test(name)) return false;
      total += originalSize;
      if (total > MAX_UNPACKED_BYTES) throw new WorkbookTooLarge('The workbook is too large');
      return true;
    },
  });
}

/** Uncompressed: whoever reads it next finds no more than was allowed here. */
export function repackPlainly(parts: WorkbookParts): Uint8Array<ArrayBuffer> {
  return zipSync(parts, { level: 0 });
}
