import { opendir } from 'node:fs/promises';

/** Fails unless the folder's entries can be listed; a large folder isn't read for it. */
export async function assertReadable(folderPath: string): Promise<void> {
  await using folder = await opendir(folderPath);
  await folder.read();
}
