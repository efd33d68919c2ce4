import { join } from 'node:path';

/** The folder with an account's sessions and grants. */
export function codeFolderOf(userDataPath: string, accountId: number | 'unknown'): string {
  return join(userDataPath, 'code', String(accountId));
}
