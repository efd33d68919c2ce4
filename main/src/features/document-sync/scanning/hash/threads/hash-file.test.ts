import { appendFileSync, statSync, truncateSync, utimesSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { expect, test, vi } from 'vitest';
import { createTempDirectory } from '#main/features/diagnostics/testing/temp-directory.ts';
import { hashFile } from './hash-file.ts';

const disk = vi.hoisted(() => ({ onRead: () => {} }));
vi.mock('node:fs', async (importOriginal) => {
  const fs = await importOriginal<typeof import('node:fs')>();
  const readSync = (...args: Parameters<typeof fs.readSync>) => {
    disk.onRead();
    return fs.readSync(...args);
  };
  return { ...fs, readSync };
});

test.each([
  ['touched', 'StatMtimeMismatch', (file: string) => utimesSync(file, 1, 1)],
  ['growing', 'StatSizeMismatch', (file: string) => appendFileSync(file, 'more')],
  ['cut short', 'BytesReadMismatch', (file: string) => truncateSync(file)],
])('a file that is %s while it is read gets no hash', (_, kind, change) => {
  const file = path.join(createTempDirectory(), 'a');
  writeFileSync(file, 'a');
  const { size, mtimeMs } = statSync(file);
  disk.onRead = () => change(file);
  expect(hashFile('md5', { path: file, size, mtimeMs })).toMatchObject({ kind });
});
