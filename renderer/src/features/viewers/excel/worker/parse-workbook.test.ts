/*
 * Tests the parser of workbooks from bytes to snapshot. Most files are made on the spot with
 * ExcelJS or SheetJS, and some are unzipped and altered to hold what these libraries don't write.
 * The helpers at the top parse the bytes, throw if that failed and reduce a sheet to its values;
 * the tests then cover values, styles, sizes, hidden parts, text tables and refusals.
 */
import { utils, write } from '@e965/xlsx';
import { createMultibyteEncoder } from '@exodus/bytes/multi-byte.js';
import { Canvas } from '@napi-rs/canvas';
import ExcelJS, { type Worksheet } from 'exceljs';
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate';
import { expect, test, vi } from 'vitest';
import { type ParseRequest, parseWorkbook } from './parse-workbook.ts';
import type { SheetSnapshot } from './snapshot.ts';

function parse(bytes: Uint8Array, textFormat?: ParseRequest['textFormat']) {
  // The copy matters: a Buffer can be a view into a larger block of memory, and its buffer would
  // then bring along foreign bytes.
  return parseWorkbook({ buffer: new Uint8Array(bytes).buffer, textFormat });
}

function sheetsOf(bytes: Uint8Array, textFormat?: ParseRequest['textFormat']): SheetSnapshot[] {
  const answer = parse(bytes, textFormat);
  if (!answer.success) throw new Error(answer.error);
  // Goes by the order list, as the sheets themselves lie in a record by id.
  return answer.data.sheetOrder.map((id) => answer.data.sheets[id] as SheetSnapshot);
}

async function ooxml(fill: (sheet: Worksheet, workbook: ExcelJS.Workbook) => void): Promise<Uint8Array> {
  const workbook = new ExcelJS.Workbook();
  fill(workbook.addWorksheet('A'), workbook);
  return new Uint8Array(await workbook.xlsx.writeBuffer());
}

/**
 * Lists only the cells that exist, by rising row and column, so gaps between them don't show.
 */
function values(sheet: SheetSnapshot | undefined): unknown[][] {
  return Object.values(sheet?.cellData ?? {}).map((row) => Object.values(row).map(({ v }) => v));
}

test('values come as they are read, whatever holds them', async () => {
  const [sheet] = sheetsOf(
    await ooxml((cells) => {
      cells.getCell('A1').value = { richText: [{ text: 'Roter ' }, { font: { bold: true }, text: 'Fisch' }] };
      cells.getCell('B1').value = { formula: '6*7', result: 42 };
      cells.getCell('C1').value = { text: 'a link', hyperlink: 'https://example.com' };
      cells.getCell('D1').value = { error: '#N/A' };
      cells.getCell('E1').value = true;
      cells.getCell('F1').value = 0.25;
      cells.getCell('F1').numFmt = '0%';
      cells.mergeCells('A2:B3');
      cells.getCell('A2').value = 'merged';
    }),
  );
  expect(values(sheet)).toEqual([['Roter Fisch', 42, 'a link', '#N/A', true, 0.25], ['merged']]);
  // Type 2 marks a number; a text has 1, as in the test of comments below.
  expect(sheet?.cellData[0]?.[1]?.t).toBe(2);
  expect(sheet?.cellData[0]?.[5]?.s?.n).toEqual({ pattern: '0%' });
  // Rows and columns count from 0 and both ends are included: A2:B3 covers rows 1 to 2 and columns
  // 0 to 1.
  expect(sheet?.mergeData).toEqual([{ startRow: 1, startColumn: 0, endRow: 2, endColumn: 1 }]);
});

test.each(['America/Los_Angeles', 'Asia/Seoul'])('a date is the same day in %s', async (zone) => {
  // Midnight UTC is still the evening of 4 March in Los Angeles, so reading the date in local time
  // would fail there.
  vi.stubEnv('TZ', zone);
  const bytes = await ooxml((cells) => {
    cells.getCell('A1').value = new Date(Date.UTC(2025, 2, 5));
  });
  // The form of the date follows the default locale, so this expects US English.
  expect(values(sheetsOf(bytes)[0])).toEqual([['3/5/2025']]);
  vi.unstubAllEnvs();
});

test('styles keep their fonts, lines and theme colours', async () => {
  const [sheet] = sheetsOf(
    await ooxml((cells) => {
      const cell = cells.getCell('A1');
      cell.font = { name: 'Arial', size: 14, bold: true, underline: 'double', color: { argb: 'FFFF0000' } };
      // Index 4 is the first accent colour of the theme that ExcelJS writes, expected below as
      // "#4f81bd".
      cell.fill = { type: 'pattern', pattern: 'solid', fgColor: { theme: 4 } };
      cell.alignment = { horizontal: 'center', vertical: 'middle', wrapText: true };
      cell.border = { top: { style: 'hair' }, left: { style: 'double', color: { argb: 'FF00FF00' } } };
      cells.getColumn(1).width = 10;
      cells.getRow(1).height = 12;
    }),
  );
  expect(sheet?.cellData[0]?.[0]).toEqual({
    s: {
      ff: 'Arial',
      fs: 14,
      bl: 1,
      ul: { s: 1 },
      cl: { rgb: '#FF0000' },
      bg: { rgb: '#4f81bd' },
      ht: 2,
      vt: 2,
      tb: 3,
      bd: { t: { s: 1, cl: { rgb: '#000000' } }, l: { s: 6, cl: { rgb: '#00FF00' } } },
    },
  });
  // Ten characters are 70 pixels wide, and 12 points are 16 pixels high.
  expect([sheet?.columnData, sheet?.rowData]).toEqual([{ 0: { w: 70 } }, { 0: { h: 16 } }]);
});

test('a comment changes nothing of how a workbook looks', async () => {
  const bytes = await ooxml((cells) => {
    cells.getCell('A1').value = 'Rent';
    cells.getCell('A1').font = { bold: true };
    cells.getCell('A1').note = 'per month';
  });
  // Compares the whole cell, so a trace of the note in any further key would fail.
  expect(sheetsOf(bytes)[0]?.cellData[0]?.[0]).toEqual({ v: 'Rent', t: 1, s: { bl: 1 } });
});

test('cells that name no style have that of the workbook', async () => {
  const bytes = await ooxml((cells) => {
    cells.getCell('A1').value = 'plain';
  });
  // The first format of the file applies here, with the default font that ExcelJS writes.
  expect(sheetsOf(bytes)[0]?.cellData[0]?.[0]?.s).toMatchObject({ ff: 'Calibri', fs: 11 });
});

test.each([
  ['A1', undefined],
  ['C5', [{ startRow: 0, startColumn: 0, endRow: 4, endColumn: 2 }]],
  ['XFD1048576', undefined],
])('all cells of a sheet merged into one end with %s, where that is its last', async (cell, merges) => {
  // Assigning to the cell runs its setter for the value, and the callback stays a single
  // expression.
  const parts = unzipSync(await ooxml((cells) => Object.assign(cells.getCell(cell), { value: 'x' })));
  const name = 'xl/worksheets/sheet1.xml';
  const merge = '<mergeCells><mergeCell ref="A1:XFD1048576"/></mergeCells>';
  // "$&" puts the matched end tag back, so that the merge follows the rows. With C5 as the last
  // cell the area shrinks to rows 0 to 4 and columns 0 to 2; with A1 a single cell would be left,
  // which is no merge.
  const xml = strFromU8(parts[name] ?? new Uint8Array()).replace('</sheetData>', `$&${merge}`);
  const [sheet] = sheetsOf(zipSync({ ...parts, [name]: strToU8(xml) }));
  expect(sheet?.mergeData).toEqual(merges);
});

test('a row without a height of its own is as high as its longest text', async () => {
  // Node has no OffscreenCanvas, which measuring text needs, so another canvas takes its place.
  vi.stubGlobal('OffscreenCanvas', Canvas);
  const text = 'Notice of any damage is given within three working days; otherwise the deposit covers it.';
  const bytes = await ooxml((cells) => {
    cells.getColumn(1).width = 20;
    // A1 and A3 both wrap, but only A1 lacks a height of its own. A2 has the same text without
    // wrapping and must get no height at all.
    for (const address of ['A1', 'A3']) {
      cells.getCell(address).value = text;
      cells.getCell(address).alignment = { wrapText: true };
    }
    cells.getCell('A2').value = text;
    cells.getRow(3).height = 15;
  });
  const { rowData = {} } = sheetsOf(bytes)[0] ?? {};
  // At least five lines, and not twice as many.
  expect(rowData[0]?.h).toBeGreaterThan(80);
  expect(rowData[0]?.h).toBeLessThan(160);
  // The 15 points set for the third row are 20 pixels, and its long text doesn't change them.
  expect([rowData[1], rowData[2]]).toEqual([undefined, { h: 20 }]);
  vi.unstubAllGlobals();
});

test.each([
  ['C5', 100, 26],
  ['C200', 249, 26],
  ['AZ1', 100, 61],
])('a sheet that ends at %s has %i rows and %i columns', async (cell, rowCount, columnCount) => {
  const sheets = sheetsOf(await ooxml((cells) => Object.assign(cells.getCell(cell), { value: 'x' })));
  // Small sheets are filled up to 100 rows and 26 columns. Beyond that some space follows the last
  // cell: 49 rows after row 200, and 9 columns after AZ, the 52nd.
  expect(sheets[0]).toMatchObject({ rowCount, columnCount });
});

test('sheets are known by their number in the workbook', async () => {
  const bytes = await ooxml((_cells, workbook) => {
    workbook.addWorksheet('B');
    workbook.addWorksheet('C');
    // The removed sheet leaves a gap in the numbers: C keeps number 3 and so becomes "sheet-2".
    workbook.removeWorksheet('B');
  });
  expect(sheetsOf(bytes).map(({ id, name }) => [id, name])).toEqual([
    ['sheet-0', 'A'],
    ['sheet-2', 'C'],
  ]);
});

test.each(['biff8', 'xlsb'] as const)(
  'an older workbook (%s) is read by the other reader',
  async (bookType) => {
    const workbook = utils.book_new();
    const cells = utils.aoa_to_sheet([['Preis', 29900, new Date(Date.UTC(2025, 2, 5))]], { UTC: true });
    utils.book_append_sheet(workbook, cells, '가격');
    const [sheet] = sheetsOf(write(workbook, { type: 'buffer', bookType }));
    // The date comes in ISO form here, unlike the localized one of the Office Open XML reader.
    expect([sheet?.name, values(sheet)]).toEqual(['가격', [['Preis', 29900, '2025-03-05']]]);
  },
);

// Runs with both formats so that the two readers must mark hidden things alike.
test.each(['xlsx', 'xlsb'] as const)('what a workbook (%s) hides is marked', (bookType) => {
  const workbook = utils.book_new();
  const cells = utils.aoa_to_sheet([['a', 'b'], ['c']]);
  cells['!rows'] = [{}, { hidden: true }];
  cells['!cols'] = [{ wch: 10 }, { wch: 10, hidden: true }];
  utils.book_append_sheet(workbook, cells, 'A');
  utils.book_append_sheet(workbook, utils.aoa_to_sheet([['d']]), 'B');
  utils.book_set_sheet_visibility(workbook, 'B', 1);
  const [shown, hidden] = sheetsOf(write(workbook, { type: 'buffer', bookType }));
  // What is shown has no mark at all, rather than a 0.
  expect([shown?.hidden, hidden?.hidden]).toEqual([undefined, 1]);
  expect([shown?.rowData?.[0]?.hd, shown?.rowData?.[1]?.hd]).toEqual([undefined, 1]);
  expect([shown?.columnData?.[0]?.hd, shown?.columnData?.[1]?.hd]).toEqual([undefined, 1]);
});

test('a sheet that hides all unused rows shows the others', async () => {
  const parts = unzipSync(await ooxml((cells) => Object.assign(cells.getCell('A2'), { value: 'x' })));
  const name = 'xl/worksheets/sheet1.xml';
  const xml = strFromU8(parts[name] ?? new Uint8Array()).replace('<sheetFormatPr', '$& zeroHeight="1"');
  const [sheet] = sheetsOf(zipSync({ ...parts, [name]: strToU8(xml) }));
  // Only row 1, which holds the cell, is listed in the file. The rows before and after it count as
  // hidden, even the distant row 99.
  expect([0, 1, 2, 99].map((row) => sheet?.rowData?.[row]?.hd)).toEqual([1, undefined, 1, 1]);
});

// The first table begins with "PK", as zip files do, so these two letters alone must not make it a
// workbook. In the last one a number would lose the leading zero of "01012345678" and turn "1e3"
// into 1000.
test.each([
  [
    'in an older Korean encoding',
    createMultibyteEncoder('euc-kr')('PK,지역\n1,제주'),
    [
      ['PK', '지역'],
      [1, '제주'],
    ],
  ],
  ['with a mark of its encoding', strToU8('\ufeff이름,값'), [['이름', '값']]],
  [
    'with what other programs take for numbers',
    strToU8('01012345678,1e3,=1+1'),
    [['01012345678', '1e3', '=1+1']],
  ],
])('a table %s is shown as it is written', async (_name, bytes, expected) => {
  expect(values(sheetsOf(bytes, 'csv')[0])).toEqual(expected);
});

test('tabs separate where the file says so', async () => {
  // The comma stays part of the first value, and the 2 still becomes a number.
  expect(values(sheetsOf(strToU8('a,b\t2'), 'tsv')[0])).toEqual([['a,b', 2]]);
});

test('a column has room for its longest number, however far down that is', async () => {
  // The long number stands in row 1100, so a width taken from the first 1000 rows alone would miss
  // it.
  const rows = Array.from({ length: 1200 }, (_, row) => (row === 1100 ? '1234567' : '1'));
  // NaN makes the comparison below fail if a width is missing.
  const widthFor = (some: string[]) =>
    sheetsOf(strToU8(some.join('\n')), 'csv')[0]?.columnData?.[0]?.w ?? Number.NaN;
  expect(widthFor(rows)).toBeGreaterThan(2 * widthFor(rows.slice(0, 1000)));
});

test('what neither reader understands is an answer with both reasons', async () => {
  const answer = parse(Uint8Array.of(0xff, 0xfe, 0x00, 0xd8, 0x01), 'csv');
  // The message has a first line and then one line for each reader with its reason; the details
  // keep both causes apart.
  expect(answer).toMatchObject({
    success: false,
    error: expect.stringMatching(/^.+\n.+: .+\n.+: .+$/),
    details: { cause: { ooxml: { name: 'Error' }, general: { message: expect.any(String) } } },
  });
});

test('a workbook that says it would unpack to an outrageous size is refused unopened', async () => {
  const bytes = Buffer.from(zipSync({ 'xl/workbook.xml': strToU8('<workbook/>') }, { level: 0 }));
  // In the central directory of a zip file, the unpacked size stands 24 bytes after the start of
  // an entry. It now claims 1 GiB while the data stays at 11 bytes, so only the claim can lead to
  // the refusal.
  bytes.writeUInt32LE(2 ** 30, bytes.indexOf('PK\x01\x02') + 24);
  expect(parse(bytes)).toMatchObject({ success: false, error: expect.stringContaining('too large') });
});
