import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { strFromU8, unzipSync } from 'fflate';
import { expect, onTestFinished, test } from 'vitest';
import { artifactFiles } from './formats.ts';
import { makeFile } from './making-thread.ts';

test.each(['pptx', 'docx', 'xlsx'] as const)(
  'a %s file has no signs that XML can not hold',
  async (format) => {
    const folder = mkdtempSync(join(tmpdir(), 'torvan-making-'));
    onTestFinished(() => rmSync(folder, { recursive: true }));
    const text = 'First\u0001 page\fSecond\uffff page\ud83d';
    const written = [
      { kind: 'paragraph' as const, text },
      { kind: 'table' as const, rows: [[text, '1']] },
    ];
    await makeFile({ title: text, format, sources: [], written, folder });
    const parts = Object.values(unzipSync(readFileSync(join(folder, artifactFiles.file))));
    const xml = parts.map((part) => strFromU8(part)).join('');
    expect(xml).toMatch(/First {2}page Second {2}page/);
    expect(xml).not.toMatch(/[^\t\n\r\u0020-\ufffd]/);
  },
);
