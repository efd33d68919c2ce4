import { type WorkBook, write } from '@e965/xlsx';
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate';
import type { Artifact } from '#shared/service-api/artifacts.ts';

export type Orientation = NonNullable<Artifact['orientation']>;

/** So many letters fit beside each other on an upright page. */
const UPRIGHT = 90;
/** In inches. */
const MARGINS = { left: 0.7, right: 0.7, top: 0.75, bottom: 0.75, header: 0.3, footer: 0.3 };

export interface WrittenWorkbook {
  bytes: Uint8Array;
  orientation: Orientation;
}

/** Writes a workbook whose pages lie across if one of its tables is wide. */
export function layOutPages(workbook: WorkBook): WrittenWorkbook {
  const sheets = Object.values(workbook.Sheets);
  const widths = sheets.map((sheet) => (sheet['!cols'] ?? []).reduce((sum, { wch = 0 }) => sum + wch, 0));
  const orientation = widths.some((width) => width > UPRIGHT) ? 'landscape' : 'portrait';
  for (const sheet of sheets) sheet['!margins'] = MARGINS;
  const files = unzipSync(write(workbook, { type: 'buffer', bookType: 'xlsx' }));
  // The library writes margins, but not how the page lies, which stands behind them.
  for (const [name, file] of Object.entries(files)) {
    if (!name.startsWith('xl/worksheets/sheet')) continue;
    const setUp = `$&<pageSetup paperSize="9" orientation="${orientation}"/>`;
    files[name] = strToU8(strFromU8(file).replace(/<pageMargins [^>]*\/>/, setUp));
  }
  return { bytes: zipSync(files), orientation };
}
