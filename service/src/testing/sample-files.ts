import { globSync, readFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { TestFile } from './test-documents.ts';

const samples = fileURLToPath(new URL('../../samples', import.meta.url));

export interface SampleFile extends TestFile {
  /** From the folder that was read. */
  path: string;
}

export function readSampleFiles(folder = samples): SampleFile[] {
  return globSync('**/*.*', { cwd: folder, exclude: ['**/*questions.json'] }).map((path) => ({
    path: path.replaceAll('\\', '/'),
    filename: basename(path),
    content: readFileSync(join(folder, path)),
    content_type: /\.(jpg|png)$/.test(path) ? 'image/jpeg' : undefined,
  }));
}
