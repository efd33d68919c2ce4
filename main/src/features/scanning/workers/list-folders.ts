import { type FileRules, FolderListing, type FoundFiles } from './folder-listing.ts';

export interface FoldersToList {
  basePath: string;
  rules: FileRules;
  /** Relative to the base path. */
  folders: readonly string[];
  /** One number, which all threads of a scan see: how many of them have nothing to do. */
  idleThreads: Int32Array;
}

export interface ListedFolders extends FoundFiles {
  /** Folders that are left to one of the idle threads, which is no longer counted as such. */
  foldersForOther: string[];
  isLast: boolean;
}

/** What is done sooner than another thread could begin is not worth sharing. */
const MIN_SHARING_MS = 10;

/**
 * Lists folders with all that lies in them. It tells what it found in parts and goes on meanwhile, since on a
 * busy machine every wait for another thread is a long one.
 */
export function listFolders(
  { basePath, rules, folders, idleThreads }: FoldersToList,
  tell: (listed: ListedFolders) => void,
): void {
  const listing = new FolderListing(basePath, rules, (found) =>
    tell({ ...found, foldersForOther: [], isLast: false }),
  );
  const known = [...folders];
  let sharesFrom = performance.now() + MIN_SHARING_MS;
  // The upper folders come first, so that there is soon much to share.
  for (const [index, folder] of known.entries()) {
    for (const subfolder of listing.list(folder)) known.push(subfolder);
    const half = Math.floor((known.length - index - 1) / 2);
    if (half > 0 && performance.now() >= sharesFrom && claimOne(idleThreads)) {
      tell({ ...listing.take(), foldersForOther: known.splice(-half), isLast: false });
      sharesFrom = performance.now() + MIN_SHARING_MS;
    }
  }
  tell({ ...listing.take(), foldersForOther: [], isLast: true });
}

function claimOne(count: Int32Array): boolean {
  const available = Atomics.load(count, 0);
  return available > 0 && Atomics.compareExchange(count, 0, available, available - 1) === available;
}
