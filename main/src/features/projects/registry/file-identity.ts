import { userFiles } from '../../../core/user-files/user-files.ts';

/** What stays of a folder when it is moved or renamed on its volume. */
export interface FileIdentity {
  /** The file number, in the range of the database's integers. */
  inode: bigint | null;
  volumeId: string | null;
}

/** Fails when there is no such folder. */
export async function readFileIdentity(folderPath: string): Promise<FileIdentity> {
  const { kind, inode, volumeId } = await userFiles.stat(folderPath);
  if (kind !== 'folder') {
    throw Object.assign(new Error(`ENOTDIR: not a directory, stat '${folderPath}'`), { code: 'ENOTDIR' });
  }
  return { inode: inode === 0n ? null : BigInt.asIntN(64, inode), volumeId: String(volumeId) };
}
