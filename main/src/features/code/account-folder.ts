import { join } from 'node:path';

/** Where the sessions and grants of one account lie. */
export function codeFolderOf(userDataPath: string, accountId: number | 'unknown'): string {
  return join(userDataPath, 'code', String(accountId));
}
