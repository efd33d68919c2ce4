import { TimeSlices } from '#shared/async/time-slices.ts';
import type { FileStamp } from '../../../../core/user-files/is-same-file.ts';
import {
  type FolderContent,
  joinPath,
  STAMPS_PER_FILE,
  splitNames,
  UNREADABLE_CONTENT,
} from './folder-content.ts';
import { type SharedContents, shareContents } from './shared-contents.ts';

export interface ScannedFile extends FileStamp {
  /** Relative to the scanned folder, with the platform's separator. */
  readonly path: string;
}

interface ScannedFolder {
  content: FolderContent;
  files: readonly ScannedFile[];
  unsupportedPaths: readonly string[];
}

/** What the folders of a scan hold, for the next scan to compare with. */
export interface ScannedTree {
  /** By path. */
  folders: ReadonlyMap<string, ScannedFolder>;
  /** Index of each folder in the shared contents. */
  places: ReadonlyMap<string, number>;
  shared: SharedContents;
  /** Number of scans so far, which decides whose turn it is to be listed anew. */
  round: number;
}

/** Replaces the contents that have changed since an earlier scan, and lists all files under the roots. */
export async function updateTree(
  roots: readonly string[],
  contents: ReadonlyMap<string, FolderContent>,
  before?: ScannedTree,
) {
  const entries: ScannedFile[] = [];
  const unsupportedPaths: string[] = [];
  const folders = new Map<string, ScannedFolder>();
  const places = new Map<string, number>();
  const queue = [...roots];
  const slices = new TimeSlices();
  for (const [place, path] of queue.entries()) {
    if (slices.isOver) await slices.next();
    const content = contents.get(path);
    const folder =
      (content ? undefined : before?.folders.get(path)) ?? (await toFolder(path, content, slices));
    folders.set(path, folder);
    places.set(path, place);
    for (const file of folder.files) entries.push(file);
    for (const unsupportedPath of folder.unsupportedPaths) unsupportedPaths.push(unsupportedPath);
    for (const name of splitNames(folder.content).slice(0, folder.content.folderCount)) {
      queue.push(joinPath(path, name));
    }
  }
  const shared = shareContents(
    [...folders.values()].map(({ content }) => content),
    roots.length,
  );
  return { entries, unsupportedPaths, tree: { folders, places, shared, round: (before?.round ?? 0) + 1 } };
}

async function toFolder(
  path: string,
  content: FolderContent = UNREADABLE_CONTENT,
  slices: TimeSlices,
): Promise<ScannedFolder> {
  const { folderCount, fileCount, stamps } = content;
  const files: ScannedFile[] = [];
  const unsupportedPaths: string[] = [];
  for (const [index, name] of splitNames(content).slice(folderCount).entries()) {
    if (slices.isOver) await slices.next();
    const filePath = joinPath(path, name);
    if (index >= fileCount) unsupportedPaths.push(filePath);
    else {
      const at = STAMPS_PER_FILE * index;
      const [size = 0, mtimeMs = 0, ctimeMs = 0] = [stamps[at], stamps[at + 1], stamps[at + 2]];
      files.push({ path: filePath, size, mtimeMs, ctimeMs });
    }
  }
  return { content, files, unsupportedPaths };
}
