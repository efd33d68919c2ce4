import { parentPort } from 'node:worker_threads';
import { type FileHash, type FileToHash, hashFile } from './hash-file.ts';

export interface FilesToHash {
  algorithm: string;
  files: readonly FileToHash[];
}

export type TimedFileHash = FileHash & { computeDurationMs: number };

export interface HashedFiles {
  hashes: TimedFileHash[];
  /** The next file lies in the cloud only. */
  isFetching: boolean;
}

/** Often enough to show that the thread is alive, and seldom enough to cost nothing. */
const TELL_MS = 500;

/**
 * Several files at a time, since most are read faster than a message crosses. The hashes come in the files' order,
 * in two halves, so that the next files arrive before the thread has nothing to do; and whenever it takes long.
 */
parentPort?.on('message', ({ algorithm, files }: FilesToHash) => {
  let hashes: TimedFileHash[] = [];
  let toldAt = performance.now();
  const tell = (isFetching = false) => {
    parentPort?.postMessage({ hashes, isFetching } satisfies HashedFiles);
    hashes = [];
    toldAt = performance.now();
  };
  const onProgress = () => {
    if (performance.now() - toldAt > TELL_MS) tell();
  };
  for (const [index, file] of files.entries()) {
    if (index === Math.floor(files.length / 2)) tell();
    else onProgress();
    const startedAt = performance.now();
    const hash = hashFile(algorithm, file, { onProgress, onFetch: () => tell(true) });
    hashes.push({ ...hash, computeDurationMs: performance.now() - startedAt });
  }
  tell();
});
