import { copyFile, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { fileURLToPath } from 'node:url';
import { CFB } from '@e965/xlsx';
import PDFDocument from 'pdfkit';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { findFileProblem } from './find-file-problem.ts';

const samples = fileURLToPath(new URL('../../../../../service/samples/', import.meta.url));
let folder: string;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'torvan-problems-'));
});
afterAll(() => rm(folder, { recursive: true }));

function compoundFile(streams: Record<string, Buffer>): Buffer {
  const file = CFB.utils.cfb_new();
  for (const [name, content] of Object.entries(streams)) CFB.utils.cfb_add(file, name, content);
  return CFB.write(file, { type: 'buffer' }) as Buffer;
}

/** A stream so long that it has sectors of its own. */
function stream(...words: number[]): Buffer {
  const content = Buffer.alloc(5000);
  words.forEach((word, i) => {
    content.writeUInt16LE(word, 2 * i);
  });
  return content;
}

function hangulHeader(flags: number): Buffer {
  const header = Buffer.alloc(256);
  header.write('HWP Document File');
  header[36] = flags;
  return header;
}

async function pdf(userPassword?: string): Promise<Buffer> {
  const document = new PDFDocument({ userPassword });
  document.text('Hello').end();
  return buffer(document);
}

test.each<[string, () => Buffer | Promise<Buffer>, string | null]>([
  ['locked.pdf', () => pdf('secret'), 'PasswordProtected'],
  ['open.pdf', () => pdf(), null],
  ['cut.pdf', () => Buffer.from('<html>Not found</html>'), 'DamagedFile'],
  [
    'locked.xlsx',
    () => compoundFile({ EncryptionInfo: stream(), EncryptedPackage: stream() }),
    'PasswordProtected',
  ],
  [
    'locked.doc',
    () => compoundFile({ WordDocument: stream(0xa5ec, 0, 0, 0, 0, 0x100) }),
    'PasswordProtected',
  ],
  ['locked.hwp', () => compoundFile({ FileHeader: hangulHeader(0b11) }), 'PasswordProtected'],
  ['open.hwp', () => compoundFile({ FileHeader: hangulHeader(0b1) }), null],
  ['open.doc', () => compoundFile({ WordDocument: stream(0xa5ec) }), null],
  ['locked.xls', () => compoundFile({ Workbook: stream(0x809, 4, 0, 0, 0x2f) }), 'PasswordProtected'],
  ['cut.docx', () => Buffer.from('PK\x03\x04 and no end'), 'DamagedFile'],
  ['notes.json', () => Buffer.from('{'), null],
])('%s', async (name, make, problem) => {
  await writeFile(join(folder, name), await make());
  expect(await findFileProblem(folder, name)).toBe(problem);
});

test.each(['계약/사무실 임대차 계약서.docx', '가격/수리 부품 단가표.xls', '스캔/Delivery note 4471.png'])(
  'nothing is wrong with %s',
  async (sample) => {
    const name = sample.slice(sample.lastIndexOf('/') + 1);
    await copyFile(join(samples, sample), join(folder, name));
    expect(await findFileProblem(folder, name)).toBeNull();
  },
);
