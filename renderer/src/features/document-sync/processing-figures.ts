import { atom } from 'jotai';
import {
  type InvalidFile,
  invalidFilesAtom,
  isLocalSyncingAtom,
  jobFailuresAtom,
  localJobProgressAtom,
  md5ToDocumentAtom,
  pathToMd5Atom,
  syncablePathsAtom,
  totalFileCountAtom,
} from '#renderer/features/project/documents.ts';
import { joinStops } from '#renderer/shared/join-stops.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { TimeSlices } from '#shared/async/time-slices.ts';
import type { FileFailure, JobStage, ProjectDocument } from '#shared/ipc/namespaces/doc-sync.ts';
import { readFailures } from './file/file-state.ts';

export interface ProcessingStats {
  /** Without the files that questions never cover. */
  total: number;
  completed: number;
  remaining: number;
  failed: number;
  /** Files that questions never cover. */
  invalid: number;
  fileProcessingWaiting: number;
  fileReading: number;
  uploadWaiting: number;
  uploading: number;
  serverProcessing: number;
  isProcessing: boolean;
}

export interface UnprocessedFile {
  path: string;
  reason: FileFailure;
}

export interface ProcessingFigures {
  stats: ProcessingStats;
  filesByCategory: Record<
    'invalid' | 'fileReadFailed' | 'fileUploadFailed' | 'serverFailed',
    UnprocessedFile[]
  >;
  /** Whether the files that are not hashed yet probably have documents already. */
  isRecognising: boolean;
}

export interface FolderState {
  syncablePaths: ReadonlySet<string>;
  invalidFiles: readonly InvalidFile[];
  failures: ReadonlyMap<string, FileFailure>;
  progress: ReadonlyMap<string, JobStage>;
  hashes: ReadonlyMap<string, string> | null;
  documents: ReadonlyMap<string, ProjectDocument> | null;
}

/** These errors are about the file itself; the others may pass. */
const unsuitable = new Set([
  'EmptyFile',
  'FileSizeLimitExceeded',
  'PageCountExceeded',
  'UnsupportedExtension',
]);

const countOfStage = {
  pending: 'fileProcessingWaiting',
  hashing: 'fileReading',
  upload_queued: 'uploadWaiting',
  retrying: 'uploadWaiting',
  requesting_ticket: 'uploading',
  uploading: 'uploading',
} as const satisfies Record<JobStage, keyof ProcessingStats>;

/**
 * In these stages the document may be complete already: after a changed setting every file passes them
 * again.
 */
const lookupStages = new Set<JobStage>(['upload_queued', 'requesting_ticket']);

/** How far the files of a folder have come, and which got stuck. */
export async function sumUpProcessing(state: FolderState): Promise<ProcessingFigures> {
  const { syncablePaths, failures, progress, hashes, documents } = state;
  const slices = new TimeSlices();
  const filesByCategory: ProcessingFigures['filesByCategory'] = {
    invalid: [],
    fileReadFailed: [],
    fileUploadFailed: [],
    serverFailed: [],
  };
  const counts = {
    completed: 0,
    fileProcessingWaiting: 0,
    fileReading: 0,
    uploadWaiting: 0,
    uploading: 0,
    serverProcessing: 0,
  };
  /** Errors of files whose documents may exist all the same. */
  const obstacles = new Map<string, FileFailure>();
  for (const { filePath: path, ...reason } of state.invalidFiles) {
    if (slices.isOver) await slices.next();
    if (syncablePaths.has(path)) obstacles.set(path, reason);
    else
      filesByCategory[unsuitable.has(reason.errorKey) ? 'invalid' : 'fileReadFailed'].push({ path, reason });
  }

  let unhashedCount = 0;
  /** The number of documents without a known file. */
  let spareCount = documents?.size ?? 0;
  for (const path of syncablePaths) {
    if (slices.isOver) await slices.next();
    const failure = failures.get(path);
    const stage = progress.get(path);
    const hash = hashes?.get(path);
    const { status, remark } = documents?.get(hash ?? '') ?? {};
    const obstacle = obstacles.get(path);
    if (status) spareCount -= 1;
    if (!hash && !failure && !obstacle) unhashedCount += 1;
    if (failure) {
      const category = readFailures.has(failure.errorKey) ? 'fileReadFailed' : 'fileUploadFailed';
      filesByCategory[category].push({ path, reason: failure });
    } else if (status === 'COMPLETED' && (!stage || lookupStages.has(stage))) counts.completed += 1;
    else if (stage) counts[countOfStage[stage]] += 1;
    else if (status === 'FAILED') {
      filesByCategory.serverFailed.push({ path, reason: remark ?? { errorKey: 'serverFailed' } });
    } else if (obstacle) filesByCategory.fileReadFailed.push({ path, reason: obstacle });
    // A hashed file without a job was uploaded; the document list is only outdated.
    else if (status || hash) counts.serverProcessing += 1;
    else counts.fileProcessingWaiting += 1;
  }

  const { invalid, ...failed } = filesByCategory;
  const failedCount = Object.values(failed).reduce((sum, files) => sum + files.length, 0);
  const remaining = Object.values(counts).reduce((sum, count) => sum + count, -counts.completed);
  return {
    stats: {
      ...counts,
      total: counts.completed + remaining + failedCount,
      remaining,
      failed: failedCount,
      invalid: invalid.length,
      isProcessing: remaining > 0,
    },
    filesByCategory,
    isRecognising: unhashedCount > 0 && spareCount >= unhashedCount / 2,
  };
}

const inputs = [
  totalFileCountAtom,
  syncablePathsAtom,
  invalidFilesAtom,
  jobFailuresAtom,
  localJobProgressAtom,
  pathToMd5Atom,
  md5ToDocumentAtom,
  isLocalSyncingAtom,
];

/** Of the open folder, while somebody looks at them; null as long as too little is known of it. */
export const processingFiguresAtom = atom<ProcessingFigures | null>(null);
processingFiguresAtom.onMount = (set) => {
  let isDue = false;
  let isRunning = false;
  const update = async () => {
    isDue = true;
    if (isRunning) return;
    isRunning = true;
    try {
      // Waits until all values that are set together have been set.
      await null;
      while (isDue) {
        isDue = false;
        set(await sumUpOpenFolder());
      }
    } finally {
      isRunning = false;
    }
  };
  void update();
  const stops = inputs.map((input) => pageStore.sub(input, () => void update()));
  return joinStops(stops);
};

async function sumUpOpenFolder(): Promise<ProcessingFigures | null> {
  const hashes = pageStore.get(pathToMd5Atom);
  const documents = pageStore.get(md5ToDocumentAtom);
  const progress = pageStore.get(localJobProgressAtom);
  // Files that were read long ago would count as waiting until their hashes and documents are known.
  const isLocalSyncing = pageStore.get(isLocalSyncingAtom);
  const isHashed = hashes !== null || progress.size > 0 || !isLocalSyncing;
  if (pageStore.get(totalFileCountAtom) === null || documents === null || !isHashed) return null;
  const figures = await sumUpProcessing({
    syncablePaths: pageStore.get(syncablePathsAtom),
    invalidFiles: pageStore.get(invalidFilesAtom) ?? [],
    failures: pageStore.get(jobFailuresAtom),
    progress,
    hashes,
    documents,
  });
  // A large folder that is opened again has nothing to be processed, though its figures would say so for a
  // while.
  const isFirst = pageStore.get(processingFiguresAtom) === null;
  return isFirst && isLocalSyncing && figures.isRecognising ? null : figures;
}
