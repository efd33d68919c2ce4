import path from 'node:path';

/**
 * What lies directly in a folder. Names form one text and stamps one list, which cross between threads many times
 * faster than a record for each file does.
 */
export interface FolderContent {
  /** When entries last came or went, as far as the drive tells. */
  listedMtimeMs: number;
  /** The names of folders, then files, then unsupported files. No system has "/" in names. */
  names: string;
  folderCount: number;
  fileCount: number;
  /** Size and time of each file in turn. */
  stamps: Float64Array;
}

/** In place of the time of a folder that could not be read, or of one that may have changed since. */
export const UNREADABLE = -1;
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
