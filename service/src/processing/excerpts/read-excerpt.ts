/*
 * Reads a file and cuts the surroundings of one cited place out of it, by lines for text ranges
 * and by rows for a cell range. Text ranges win where a place has both. The reading of sheets is
 * shared with the code that reads cited cells again, so that both see the same rows.
 */
import { readFile } from 'node:fs/promises';
import type { CitedPlace } from '#shared/service-api/conversations.ts';
import { decodeText } from '#shared/service-api/decode-text.ts';
import type { Excerpt } from '#shared/service-api/evidence.ts';
import { kindOf } from '../document-kinds.ts';
import { readSheets, type Sheet } from '../readers/spreadsheet.ts';
import type { DocumentFile } from '../types.ts';
import { excerptRows, excerptText, linesOf } from './excerpts.ts';

export interface ExcerptOrder {
  file: Pick<DocumentFile, 'path' | 'filename' | 'contentType'>;
  place: CitedPlace;
  /** All places of the citation, where it has several. */
  places?: readonly CitedPlace[];
  reach: number;
}

/** Out of a text or a workbook, whose lines and rows stand in the file itself. */
export async function readExcerpt({ file, place, places, reach }: ExcerptOrder): Promise<Excerpt | null> {
  const { text_ranges: ranges, cell_range: cells } = place;
  const kind = kindOf(file.filename, file.contentType);
  const bytes = await readFile(file.path);
  if (ranges) {
    const source = decodeText(bytes);
    const excerpt = excerptText(source, ranges, kind === 'markdown' ? 'markdown' : 'plain', reach);
    if (!excerpt || !places) return excerpt;
    // A place without ranges still hands in an empty list, so that the lists keep the order and
    // number of the places.
    return {
      ...excerpt,
      places: linesOf(
        source,
        places.map((each) => each.text_ranges ?? []),
      ),
    };
  }
  const sheet = readSheetsOf(file, bytes).find(({ name }) => name === cells?.sheet_name);
  // Null when the place names no cells or a sheet that the workbook doesn't have.
  return sheet && cells ? excerptRows(sheet, cells, reach) : null;
}

export function readSheetsOf({ filename, contentType }: ExcerptOrder['file'], bytes: Buffer): Sheet[] {
  const kind = kindOf(filename, contentType);
  // Only separated text is named by its format; for all other kinds readSheets gets no hint.
  return readSheets(bytes, kind === 'commaSeparated' ? 'csv' : kind === 'tabSeparated' ? 'tsv' : undefined);
}
