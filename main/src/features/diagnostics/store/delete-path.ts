import { existsSync } from 'node:fs';
import { rm } from 'node:fs/promises';

/** Deletes a file or directory; answers whether it is gone. */
export async function deletePath(path: string): Promise<boolean> {
  try {
    await rm(path, { recursive: true, force: true, maxRetries: 2, retryDelay: 100 });
    return true;
  } catch {
    return !existsSync(path);
  }
}

/** Deletes all paths, even if some fail; answers whether all are gone. */
export async function deletePaths(paths: readonly string[]): Promise<boolean> {
  const deleted = await Promise.all(paths.map(deletePath));
  return deleted.every(Boolean);
}
