import { parentPort } from 'node:worker_threads';
import { type FileRules, FolderListing, type ScanError } from './folder-listing.ts';

export interface FoldersToList {
  basePath: string;
  rules: FileRules;
  /** Relative to the base path. */
  folders: string[];
}

export interface ListedFolders {
  paths: string[];
  sizes: Float64Array;
  mtimesMs: Float64Array;
  errors: ScanError[];
  hasMissedSomething: boolean;
  /** Folders that were found and are still to be listed. */
  foldersLeft: string[];
}

/** Few enough for the main thread to take them in without a pause that anybody feels. */
const MAX_FILES = 2000;
/** After this time others may take over a part of what is left. */
const MAX_TIME_MS = 50;

parentPort?.on('message', ({ basePath, rules, folders }: FoldersToList) => {
  const endsAt = performance.now() + MAX_TIME_MS;
  const listing = new FolderListing(basePath, rules);
  const foldersLeft = [...folders];
  do {
    const folder = foldersLeft.pop();
    if (folder === undefined) break;
    for (const subfolder of listing.list(folder)) foldersLeft.push(subfolder);
  } while (listing.paths.length < MAX_FILES && performance.now() < endsAt);

  const { paths, errors, hasMissedSomething } = listing;
  parentPort?.postMessage({
    paths,
    sizes: Float64Array.from(listing.sizes),
    mtimesMs: Float64Array.from(listing.mtimesMs),
    errors,
    hasMissedSomething,
    foldersLeft,
  } satisfies ListedFolders);
});
