import { existsSync } from 'node:fs';
import { rm } from 'node:fs/promises';

/** Deletes a file or a whole directory and tells whether it is gone, whoever deleted it. */
export async function deletePath(path: string): Promise<boolean> {
  try {
    await rm(path, { recursive: true, force: true, maxRetries: 2, retryDelay: 100 });
    return true;
  } catch {
    return !existsSync(path);
  }
}

/** Deletes all of them, also when one stays, and tells whether all are gone. */
export async function deletePaths(paths: readonly string[]): Promise<boolean> {
  const deleted = await Promise.all(paths.map(deletePath));
  return deleted.every(Boolean);
}
