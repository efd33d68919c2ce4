import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { deflateSync } from 'node:zlib';
import { expect, test } from 'vitest';
import { DocumentReader } from './document-reader.ts';

const MB = 1024 * 1024;

test('a document that unpacks to more than there is room for ends its thread only', async () => {
  await using cleanup = new AsyncDisposableStack();
  const workDir = cleanup.adopt(await mkdtemp(join(tmpdir(), 'torvan-reader-')), (path) =>
    rm(path, { recursive: true }),
  );
  const reader = cleanup.adopt(new DocumentReader(1, 100 * MB), (opened) => opened.close());
  const read = async (filename: string, content: string | Buffer) => {
    const path = join(workDir, filename);
    await writeFile(path, content);
    return reader.readText({ path, filename, contentType: '', workDir }, new AbortController().signal);
  };
  await expect(read('blank.pdf', pdfOf(Buffer.alloc(300 * MB, ' ')))).rejects.toThrow('worker exited');
  expect(await read('next.txt', 'The pump weighs 12 kilograms.')).toBe('The pump weighs 12 kilograms.');
});

/** One page with this content, packed. */
function pdfOf(content: Buffer): Buffer {
  const packed = deflateSync(content, { level: 1 });
  return Buffer.concat([
    Buffer.from(
      `%PDF-1.4
1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj
2 0 obj <</Type/Pages/Kids[3 0 R]/Count 1>> endobj
3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 600 800]/Contents 4 0 R>> endobj
4 0 obj <</Length ${packed.length}/Filter/FlateDecode>> stream
`,
    ),
    packed,
    Buffer.from('\nendstream endobj\ntrailer <</Root 1 0 R>>\n%%EOF'),
  ]);
}
