import { stat } from 'node:fs/promises';

/** What stays of a folder when it is moved or renamed on its volume. */
export interface FileIdentity {
  /** The file number, in the range of the database's integers. */
  inode: bigint | null;
  volumeId: string | null;
}

/** Fails when there is no such folder. */
export async function readFileIdentity(folderPath: string): Promise<FileIdentity> {
  // File numbers on Windows are longer than what a plain number can hold.
  const stats = await stat(folderPath, { bigint: true });
  if (!stats.isDirectory()) {
    throw Object.assign(new Error(`ENOTDIR: not a directory, stat '${folderPath}'`), { code: 'ENOTDIR' });
  }
  return { inode: stats.ino === 0n ? null : BigInt.asIntN(64, stats.ino), volumeId: String(stats.dev) };
}
