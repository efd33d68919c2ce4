import { utils, write } from '@e965/xlsx';
import { unzipSync } from 'fflate';
import { parseWorkbook } from '#renderer/features/viewers/excel/worker/parse-workbook.ts';

/**
 * How long a viewer's worker takes for a table of 100,000 rows and ten columns. Beside it stands the least that any
 * reader must do: unpack the file, and read its bytes as text. Viewers give up after 30 seconds.
 */

const ROWS = 100_000;
const LIMIT_MS = 15_000;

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
    'at best ms': await time(() => Object.values(unzipSync(files.xlsx)).forEach(decode)),
    'measured ms': await time(() => parse(files.xlsx)),
  },
  csv: {
    'at best ms': await time(() => decode(files.csv)),
    'measured ms': await time(() => parse(files.csv, 'csv')),
  },
};
console.table(results);
if (Object.values(results).some((figures) => figures['measured ms'] > LIMIT_MS)) process.exitCode = 1;

async function parse(bytes: Uint8Array, textFormat?: 'csv'): Promise<void> {
  const answer = await parseWorkbook({ buffer: new Uint8Array(bytes).buffer, textFormat });
  if (!answer.success) throw new Error(answer.error);
}

function decode(bytes: Uint8Array): string {
  return new TextDecoder().decode(bytes);
}

async function time(action: () => unknown): Promise<number> {
  const start = performance.now();
  await action();
  return Math.round(performance.now() - start);
}
