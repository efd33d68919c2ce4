import { parentPort } from 'node:worker_threads';
import { type FileHash, type FileToHash, hashFile } from './hash-file.ts';

export interface FilesToHash {
  algorithm: string;
  files: readonly FileToHash[];
}

export type TimedFileHash = FileHash & { computeDurationMs: number };

export interface HashedFiles {
  hashes: TimedFileHash[];
  /** The next file is not on the disk yet: a cloud folder has to download it first. */
  isFetching: boolean;
}

/** Often enough to show that the thread is alive, and seldom enough to cost nothing. */
const REPORT_INTERVAL_MS = 500;

/**
 * Gets several files at a time, since most are read faster than a message is passed. It reports their hashes in the
 * same order: in two halves, so that the next files arrive before the thread runs out of work, and regularly while
 * it takes long.
 */
parentPort?.on('message', ({ algorithm, files }: FilesToHash) => {
  let hashes: TimedFileHash[] = [];
  let reportedAt = performance.now();
  const report = (isFetching = false) => {
    parentPort?.postMessage({ hashes, isFetching } satisfies HashedFiles);
    hashes = [];
    reportedAt = performance.now();
  };
  const onProgress = () => {
    if (performance.now() - reportedAt > REPORT_INTERVAL_MS) report();
  };
  for (const [index, file] of files.entries()) {
    if (index === Math.floor(files.length / 2)) report();
    else onProgress();
    const startedAt = performance.now();
    const hash = hashFile(algorithm, file, { onProgress, onFetch: () => report(true) });
    hashes.push({ ...hash, computeDurationMs: performance.now() - startedAt });
  }
  report();
});
