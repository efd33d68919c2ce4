import { utils, write } from '@e965/xlsx';
import { unzipSync } from 'fflate';
import { parseWorkbook } from '#renderer/features/viewers/excel/worker/parse-workbook.ts';

/**
 * How long a viewer's worker takes for a table of 100,000 rows and ten columns. Beside it stands the least that any
 * reader must do: unpack the file, and cut its text into the fields. Viewers give up after 30 seconds, and people open
 * tables of ten times this size.
 */

const ROWS = 100_000;
/** Times the least. */
const LIMIT = 30;

const rows = Array.from({ length: ROWS }, (_, row) =>
  Array.from({ length: 10 }, (_, column) => (column % 3 === 0 ? `Text ${row % 977}` : row * column + 0.5)),
);
const sheet = utils.aoa_to_sheet(rows);
const workbook = utils.book_new();
utils.book_append_sheet(workbook, sheet);
const files = {
  xlsx: new Uint8Array(write(workbook, { type: 'buffer', bookType: 'xlsx', compression: true })),
  csv: new TextEncoder().encode(utils.sheet_to_csv(sheet)),
};

console.warn = () => {};
const results = {
  xlsx: {
    'at best ms': await time(() =>
      Object.values(unzipSync(files.xlsx)).map((part) => fieldsOf(part, '<row', '<c')),
    ),
    'measured ms': await time(() => parse(files.xlsx)),
  },
  csv: {
    'at best ms': await time(() => fieldsOf(files.csv, '\n', ',')),
    'measured ms': await time(() => parse(files.csv, 'csv')),
  },
};
console.table(results);
const isSlow = Object.values(results).some(
  ({ 'measured ms': measured, 'at best ms': atBest }) => measured > atBest * LIMIT,
);
if (isSlow) process.exitCode = 1;

async function parse(bytes: Uint8Array, textFormat?: 'csv'): Promise<void> {
  const answer = parseWorkbook({ buffer: new Uint8Array(bytes).buffer, textFormat });
  if (!answer.success) throw new Error(answer.error);
}

function fieldsOf(bytes: Uint8Array, row: string, field: string): string[][] {
  return new TextDecoder()
    .decode(bytes)
    .split(row)
    .map((text) => text.split(field));
}

async function time(action: () => unknown): Promise<number> {
  const start = performance.now();
  await action();
  return Math.round(performance.now() - start);
}
