import { chmodSync, mkdirSync } from 'node:fs';
import { areaLog } from '#shared/log/area-log.ts';

const log = areaLog('STORAGE');

/** Creates a folder that only the current user of the machine can read. */
export function makePrivateFolder(folder: string): void {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  try {
    // The folder may already exist with wider permissions.
    chmodSync(folder, 0o700);
  } catch (error) {
    log.warn('폴더 권한 설정 실패', folder, error);
  }
}
