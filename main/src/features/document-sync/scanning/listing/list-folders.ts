import { type FolderContent, isSameContent, joinPath, splitNames } from './folder-content.ts';
import { type FileRules, FolderListing, type ScanError } from './folder-listing.ts';
import { type FolderToList, findKnownFolder } from './known-folders.ts';
import { listedMtimeMsOf, readContent, type SharedContents, settle } from './shared-contents.ts';

export interface FoldersToList {
  basePath: string;
  rules: FileRules;
  folders: readonly FolderToList[];
  /** The result of earlier scans. Only folders that differ from it are reported. */
  known?: SharedContents;
  /** Number of scans so far. */
  round: number;
  /** One number, which all threads of a scan see: how many of them have nothing to do. */
  idleThreads: Int32Array;
}

export interface ListedFolders {
  /** By path. */
  contents: [path: string, content: FolderContent][];
  errors: ScanError[];
  hasMissedSomething: boolean;
  /** Folders that are left to one of the idle threads, which is no longer counted as such. */
  foldersForOther: FolderToList[];
  isLast: boolean;
}

/** What is done sooner than another thread could begin is not worth sharing. */
const MIN_SHARING_MS = 10;
/** Comparing known folders takes this long on slow drives only. On others a single thread costs least. */
const MIN_SHARING_OF_KNOWN_MS = 1000;
/** Few enough for the main thread to take them in without a pause that anybody feels. */
const MAX_FILES = 5000;
/** Without a report for long, the main thread takes this one for blocked. */
const REPORT_INTERVAL_MS = 1000;
/** In case a drive does not update the times of folders, each folder is listed anew in one of so many scans. */
const ROUNDS = 30;

/**
 * Lists folders with everything below them. It reports in parts and goes on meanwhile, since on a busy machine
 * every wait for another thread is a long one.
 */
export function listFolders(
  { basePath, rules, folders, known, round, idleThreads }: FoldersToList,
  report: (listed: ListedFolders) => void,
): void {
  let contents: ListedFolders['contents'] = [];
  let fileCount = 0;
  let reportedAt = performance.now();
  const reportNews = ({ foldersForOther = [], isLast = false }: Partial<ListedFolders> = {}) => {
    const { errors, hasMissedSomething } = listing;
    report({ contents, errors, hasMissedSomething, foldersForOther, isLast });
    contents = [];
    listing.errors = [];
    fileCount = 0;
    reportedAt = performance.now();
  };
  const listing = new FolderListing(basePath, rules, () => {
    if (performance.now() - reportedAt > REPORT_INTERVAL_MS) reportNews();
  });

  /** Returns the subfolders. */
  const list = ([folder, place]: FolderToList): readonly FolderToList[] => {
    if (!known || place === undefined) return reportContent(folder, listing.read(folder));
    const before = findKnownFolder(known, basePath, folder, place);
    const isDue = place % ROUNDS === round % ROUNDS;
    if (!isDue && listing.isUnchanged(folder, listedMtimeMsOf(known, place), before)) {
      return before.subfolders;
    }
    const content = listing.read(folder);
    if (!isSameContent(readContent(known, place), content)) {
      return reportContent(folder, content, before.subfolders);
    }
    settle(known, place, content.listedMtimeMs);
    return before.subfolders;
  };

  const reportContent = (
    folder: string,
    content: FolderContent,
    knownFolders: readonly FolderToList[] = [],
  ) => {
    contents.push([folder, content]);
    fileCount += content.fileCount;
    if (fileCount > MAX_FILES) reportNews();
    const places = new Map(knownFolders);
    return splitNames(content)
      .slice(0, content.folderCount)
      .map((name): FolderToList => {
        const path = joinPath(folder, name);
        return [path, places.get(path)];
      });
  };

  const queue = [...folders];
  const sharingMs = known ? MIN_SHARING_OF_KNOWN_MS : MIN_SHARING_MS;
  let sharesFrom = performance.now() + sharingMs;
  // The upper folders come first, so that there is soon much to share.
  for (const [index, folder] of queue.entries()) {
    for (const subfolder of list(folder)) queue.push(subfolder);
    const half = Math.floor((queue.length - index - 1) / 2);
    if (half > 0 && performance.now() >= sharesFrom && claimOne(idleThreads)) {
      reportNews({ foldersForOther: queue.splice(-half) });
      sharesFrom = performance.now() + sharingMs;
    }
  }
  reportNews({ isLast: true });
}

function claimOne(count: Int32Array): boolean {
  const available = Atomics.load(count, 0);
  return available > 0 && Atomics.compareExchange(count, 0, available, available - 1) === available;
}
