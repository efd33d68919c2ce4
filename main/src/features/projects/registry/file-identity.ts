import { userFiles } from '../../../core/user-files/user-files.ts';

/** Identifies a folder on its volume, also after it was moved or renamed. */
export interface FileIdentity {
  /** As a signed 64-bit integer, like SQLite's. */
  inode: bigint | null;
  /** Null where the system can't tell, for instance while the folder is renamed. */
  volumeId: string | null;
}

/** Rejects if the folder does not exist. */
export async function readFileIdentity(folderPath: string): Promise<FileIdentity> {
  const { kind, inode, volumeId } = await userFiles.stat(folderPath);
  if (kind !== 'folder') {
    throw Object.assign(new Error(`ENOTDIR: not a directory, stat '${folderPath}'`), { code: 'ENOTDIR' });
  }
  return {
    inode: inode === 0n ? null : BigInt.asIntN(64, inode),
    volumeId: volumeId === 0n ? null : String(volumeId),
  };
}
