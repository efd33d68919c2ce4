import path from 'node:path';

/**
 * The direct content of a folder. All names form one string and all stamps one array, since passing a record for each
 * file between threads takes many times longer.
 */
export interface FolderContent {
  /** The folder's modification time when it was listed, or one of the values below. */
  listedMtimeMs: number;
  /** The names of folders, then files, then unsupported files. No system has "/" in names. */
  names: string;
  folderCount: number;
  fileCount: number;
  /** Size, modification time and change time of each file in turn. */
  stamps: Float64Array;
}

export const STAMPS_PER_FILE = 3;

const UNREADABLE = -1;
/** The time does not tell whether the folder has changed since. */
export const UNSETTLED = -2;

export const UNREADABLE_CONTENT: FolderContent = {
  listedMtimeMs: UNREADABLE,
  names: '',
  folderCount: 0,
  fileCount: 0,
  stamps: new Float64Array(),
};

export function splitNames({ names }: Pick<FolderContent, 'names'>): string[] {
  return names === '' ? [] : names.split('/');
}

export function isSameContent(a: FolderContent, b: FolderContent): boolean {
  return (
    (a.listedMtimeMs === UNREADABLE) === (b.listedMtimeMs === UNREADABLE) &&
    a.names === b.names &&
    a.folderCount === b.folderCount &&
    a.fileCount === b.fileCount &&
    a.stamps.every((stamp, index) => stamp === b.stamps[index])
  );
}

/** The empty path is the scanned folder itself. */
export function joinPath(folder: string, name: string): string {
  return folder === '' ? name : folder + path.sep + name;
}
