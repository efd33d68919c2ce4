import { randomUUID } from 'node:crypto';
import { rename } from 'node:fs/promises';
import { basename, dirname, extname, join } from 'node:path';
import { areaLog } from '#shared/log/area-log.ts';
import { statusOf } from './files.ts';

const log = areaLog('computer-use');

/**
 * Lets `write` create a file where another one may exist. The old file is renamed first. It goes to the trash if
 * `write` succeeds, and gets its name back if not.
 */
export async function replaceFile<Result>(
  target: string,
  moveToTrash: (path: string) => Promise<void>,
  write: () => Promise<Result>,
): Promise<Result> {
  if (!(await statusOf(target))) return write();
  const extension = extname(target);
  const name = `${basename(target, extension)} (${randomUUID().slice(0, 8)})${extension}`;
  const aside = join(dirname(target), name);
  await rename(target, aside);
  let result: Result;
  try {
    result = await write();
  } catch (error) {
    await rename(aside, target);
    throw error;
  }
  // If it can't be moved to the trash, the old file stays beside the new one.
  await moveToTrash(aside).catch((error) => log.warn('휴지통 이동 실패', error));
  return result;
}
