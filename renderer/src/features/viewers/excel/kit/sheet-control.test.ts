/*
 * Checks the naming of columns and the sheet control against a hand-made workbook of two sheets.
 * The workbook keeps its state in two variables, the id of the active sheet and a list of
 * activated ranges, which are reset before each test because one control serves them all.
 */
import type { FUniver } from '@univerjs/presets';
import { beforeEach, expect, test, vi } from 'vitest';
import { columnLetters } from './column-letters.ts';
import { createSheetControl } from './sheet-control.ts';

// The edges are where a letter is added: 702 gives Z twice, while 703 leaves remainders for A, A
// and A. Zero is raised to 1.
test.each([
  [0, 'A'],
  [1, 'A'],
  [26, 'Z'],
  [27, 'AA'],
  [52, 'AZ'],
  [53, 'BA'],
  [702, 'ZZ'],
  [703, 'AAA'],
])('column %i is %s', (column, letters) => expect(columnLetters(column)).toBe(letters));

const selected: string[] = [];
let active: string | undefined;

/** As much of the kit as a control asks for. */
const sheets = ['a', 'b'].map((id) => ({
  getSheetId: () => id,
  getSheetName: () => `Sheet ${id}`,
  isSheetHidden: () => false,
  getRange: (address: string) => ({ address, getRow: () => 0, getColumn: () => 0 }),
  scrollToCell: vi.fn(),
}));
const workbook = {
  getSheets: () => sheets,
  getActiveSheet: () => sheets.find((sheet) => sheet.getSheetId() === active),
  setActiveSheet: (sheet: (typeof sheets)[0]) => {
    active = sheet.getSheetId();
  },
  // Notes the active sheet along with the address, so an entry is right only if the sheet was
  // switched before the range was activated.
  setActiveRange: ({ address }: { address: string }) => selected.push(`${active} ${address}`),
};
const control = createSheetControl({ getActiveWorkbook: () => workbook } as unknown as FUniver);

beforeEach(() => {
  active = 'b';
  selected.length = 0;
});

test('ranges count from 1, on the first sheet unless another is named', () => {
  // Columns 28 and 30 are AB and AD, and row 0 is expected to become row 1.
  const range = { columnStart: 28, rowStart: 0, columnEnd: 30, rowEnd: 5 };
  control.activateRange(range);
  control.activateRange({ ...range, sheetIndex: 2 });
  control.activateRange({ ...range, sheetName: 'Sheet a' });
  // Differs from the sheet's name in the case of its first letter and so selects nothing: three
  // entries are expected from four calls.
  control.activateRange({ ...range, sheetName: 'sheet b' });
  expect(selected).toEqual(['a AB1:AD5', 'b AB1:AD5', 'a AB1:AD5']);
});

test('sheets are known by their place and their id', () => {
  // Places count from 0 here, unlike sheetIndex in a range, where 2 means the second sheet.
  control.activateSheet({ index: 0 });
  expect([control.getActiveSheetId(), control.getActiveSheetIndex()]).toEqual(['a', 0]);
  control.activateSheet({ id: 'b' });
  // An unknown id must leave sheet b active.
  control.activateSheet({ id: 'missing' });
  expect(control.getActiveSheetIndex()).toBe(1);
  expect(control.getAllSheets()).toContainEqual({ id: 'b', name: 'Sheet b', order: 1 });
});

test('what fails is logged and changes nothing', () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  // No sheet matches now, so getActiveSheet returns undefined, and the error from using it must
  // end in the log instead of reaching the caller.
  active = undefined;
  expect([control.getActiveSheetId(), control.getActiveSheetIndex()]).toEqual([undefined, undefined]);
  expect(log).toHaveBeenCalledWith('[ExcelViewer] getActiveSheetId', expect.any(TypeError));
});
