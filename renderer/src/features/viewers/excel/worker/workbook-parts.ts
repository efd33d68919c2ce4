import { type Unzipped, unzipSync, zipSync } from 'fflate';

const MAX_UNPACKED_BYTES = 512 * 1024 * 1024;

/** Parts that the grid doesn't show. The parsers fail on some of them. */
const UNSEEN =
  /(^|\/)(media|drawings|charts|embeddings|tables|externalLinks|customXml|docProps|printerSettings)\/|(comments\d*\.\w+|vbaProject\.bin|\/)$/i;

/** Thrown for a file that is too large to be shown. */
export class WorkbookTooLarge extends Error {
  override readonly name = 'WorkbookTooLarge';
}

export type WorkbookParts = Unzipped;

/** Unpacks a workbook. It throws before unpacking if the result would be too large. */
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

/** Stored without compression, so that the next parser can't unpack more than was checked here. */
export function repackPlainly(parts: WorkbookParts): Uint8Array<ArrayBuffer> {
  return zipSync(parts, { level: 0 });
}
