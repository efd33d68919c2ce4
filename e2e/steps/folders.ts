import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';

/** Folders beside each other, each with a document in it. */
export function makeFolders(parent: string, ...names: string[]): Promise<string[]> {
  return Promise.all(
    names.map(async (name) => {
      const folder = join(parent, name);
      await mkdir(folder, { recursive: true });
      await writeFile(join(folder, 'notes.md'), `# ${name}`);
      return folder;
    }),
  );
}
