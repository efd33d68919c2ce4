import { stat } from 'node:fs/promises';
import { withinTimeLimit } from '../../../core/time-limit.ts';

/** A drive that has gone may take a minute to say so, and the user waits. */
const TIME_LIMIT_MS = 5000;

/** Whether the folder is there, also at the end of a link. */
export async function isFolder(folderPath: string): Promise<boolean> {
  try {
    return (await withinTimeLimit(stat(folderPath), TIME_LIMIT_MS)).isDirectory();
  } catch {
    return false;
  }
}
