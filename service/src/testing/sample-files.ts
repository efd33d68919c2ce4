import { globSync, readFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { TestFile } from './test-documents.ts';

const folder = fileURLToPath(new URL('../../samples/', import.meta.url));

export interface SampleFile extends TestFile {
  /** From the folder of the samples. */
  path: string;
}

export function readSampleFiles(): SampleFile[] {
  return globSync('**/*.*', { cwd: folder }).map((path) => ({
    path: path.replaceAll('\\', '/'),
    filename: basename(path),
    content: readFileSync(join(folder, path)),
    content_type: /\.(jpg|png)$/.test(path) ? 'image/jpeg' : undefined,
  }));
}
