import { chmodSync, mkdirSync } from 'node:fs';

/** Makes a folder for the application's own data, which no other user of the machine can read. */
export function makePrivateFolder(folder: string): void {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  try {
    // The platform or an earlier version may have made it for everybody.
    chmodSync(folder, 0o700);
  } catch (error) {
    console.warn('[STORAGE] 폴더 권한 설정 실패', folder, error);
  }
}
