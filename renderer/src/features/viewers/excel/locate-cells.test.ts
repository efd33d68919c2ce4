/*
 * Checks that citations lead to the cells they quote. The sample spreadsheets are read twice, by
 * the service's reader for the passages and by the viewer's parser for the grid, and `textOf`
 * fetches from the grid what `locateCells` points to. If the two count sheets, rows or columns
 * differently, the texts no longer agree.
 */
import { expect, test } from 'vitest';
import { readSpreadsheet } from '#service/processing/readers/spreadsheet.ts';
import { readSampleFiles } from '#service/testing/sample-files.ts';
import type { TextFormat } from '#shared/service-api/text-table.ts';
import type { CitationTarget } from '../passage/citation-target.ts';
import { locateCells } from './locate-cells.ts';
import { parseWorkbook } from './worker/parse-workbook.ts';
import type { WorkbookSnapshot } from './worker/snapshot.ts';

const samples = readSampleFiles().filter(({ path }) => /\.(xlsx?|csv|tsv)$/.test(path));

async function parseSample({ path, content }: (typeof samples)[number]): Promise<WorkbookSnapshot> {
  const textFormat = /\.([ct]sv)$/.exec(path)?.[1] as 'csv' | 'tsv' | undefined;
  // Copied into an array of its own, since a small Node `Buffer` can be a view on a larger shared
  // one, whose `buffer` would bring along foreign bytes.
  const answer = parseWorkbook({ buffer: new Uint8Array(Buffer.from(content)).buffer, textFormat });
  if (!answer.success) throw new Error(answer.error);
  return answer.data;
}

/**
 * Without a `cellRange` in the target, `locateCells` goes by the quotes, and with the empty
 * default it finds nothing.
 */
function citation(target: Partial<CitationTarget>): CitationTarget {
  return { key: '1', number: '3', pageNumber: 1, quotes: [], regions: [], ...target };
}

/** What stands in the located cells, row by row. */
function textOf(workbook: WorkbookSnapshot, target: CitationTarget): string[] {
  const cited = locateCells(workbook, target);
  if (!cited) return [];
  const { startRow, startColumn, endRow, endColumn } = cited.area;
  const cells = workbook.sheets[cited.sheetId]?.cellData ?? {};
  const texts: string[] = [];
  for (let row = startRow; row <= endRow; row++) {
    for (let column = startColumn; column <= endColumn; column++) {
      const value = cells[row]?.[column]?.v;
      // Only missing and empty cells are left out, so a 0 is kept as text.
      if (value !== undefined && value !== '') texts.push(String(value));
    }
  }
  return texts;
}

test.each(samples)('the cited cells hold what the answer quotes: $path', async (sample) => {
  const bytes = Buffer.from(sample.content);
  const [textFormat] = /[ct]sv$/.exec(sample.path) ?? [];
  const { passages } = readSpreadsheet(bytes, textFormat as TextFormat | undefined);
  const workbook = await parseSample(sample);
  const wrong = passages
    // The sheet's name stands for its first row.
    .filter(({ quotes }) => quotes)
    .filter(({ place, quotes = [], pageNumber }) => {
      const cellRange = place.kind === 'cell_range' ? place.range : undefined;
      // No quotes are passed on, so the range alone has to lead to the cells. The joined texts
      // must agree in order too.
      return textOf(workbook, citation({ cellRange, pageNumber })).join() !== quotes.join();
    });
  // Without passages the list of wrong ones would be empty as well, and the test would pass
  // without checking anything.
  expect(passages.length).toBeGreaterThan(1);
  expect(wrong).toEqual([]);
});

test('without a range, the row that holds all quotes is cited', async () => {
  const workbook = await parseSample(
    samples.find(({ path }) => path.endsWith('.xlsx')) as (typeof samples)[0],
  );
  // The second sheet, which is why the citation below has page number 2. Its `cellData[2]` is the
  // third row.
  const sheet = Object.values(workbook.sheets)[1];
  const [first, last] = Object.values(sheet?.cellData[2] ?? {}).map(({ v }) => String(v));
  // Turned round, because the order of the quotes must not matter. For the same reason both sides
  // are sorted below.
  const quotes = [last as string, first as string];
  expect(textOf(workbook, citation({ quotes, pageNumber: 2 })).sort()).toEqual([...quotes].sort());
  // One quote that stands nowhere is enough to find no row at all.
  expect(locateCells(workbook, citation({ quotes: [...quotes, 'nowhere'] }))).toBeUndefined();
});

test('a range ends with the grid, and one outside of it leads nowhere', async () => {
  const workbook = await parseSample(
    samples.find(({ path }) => path.endsWith('.xls')) as (typeof samples)[0],
  );
  const sheet_name = Object.values(workbook.sheets)[0]?.name ?? '';
  // Ends far beyond the grid of 100 rows and 26 columns, so the area is cut to the last indexes,
  // 99 and 25.
  const whole = { sheet_name, row_start: 2, row_end: 1_048_576, column_start: 1, column_end: 16_384 };
  expect(locateCells(workbook, citation({ cellRange: whole }))?.area).toMatchObject({
    endRow: 99,
    endColumn: 25,
  });
  // An unknown sheet, then the first row and the first column past the grid.
  for (const wrong of [{ sheet_name: '?' }, { row_start: 101 }, { column_start: 27 }]) {
    expect(locateCells(workbook, citation({ cellRange: { ...whole, ...wrong } }))).toBeUndefined();
  }
});
