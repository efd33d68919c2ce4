import path from 'node:path';
import { joinPath, splitNames } from './folder-content.ts';
import { readContent, type SharedContents } from './shared-contents.ts';

/** A folder's path relative to the scanned one, and its index in the shared contents if it is known. */
export type FolderToList = readonly [path: string, place: number | undefined];

export interface KnownFolder {
  subfolders: readonly FolderToList[];
  /** Absolute. */
  filePaths: readonly string[];
  /** As those of a `FolderContent`. */
  stamps: Float64Array;
}

/** Scans repeat every few seconds, and building the paths anew would take a tenth of their time. */
let latest: { id: number; folders: KnownFolder[] } = { id: 0, folders: [] };

export function findKnownFolder(
  shared: SharedContents,
  basePath: string,
  folder: string,
  place: number,
): KnownFolder {
  if (latest.id !== shared.id) latest = { id: shared.id, folders: [] };
  latest.folders[place] ??= toKnownFolder(shared, basePath, folder, place);
  return latest.folders[place];
}

function toKnownFolder(shared: SharedContents, basePath: string, folder: string, place: number): KnownFolder {
  const content = readContent(shared, place);
  const { folderCount, fileCount, firstSubfolder, stamps } = content;
  const names = splitNames(content);
  const start = path.join(basePath, folder) + path.sep;
  return {
    subfolders: names
      .slice(0, folderCount)
      .map((name, index) => [joinPath(folder, name), firstSubfolder + index]),
    filePaths: names.slice(folderCount, folderCount + fileCount).map((name) => start + name),
    stamps,
  };
}
