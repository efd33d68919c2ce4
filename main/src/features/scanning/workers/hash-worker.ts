import { parentPort, workerData } from 'node:worker_threads';
import { type FileHash, type FileToHash, hashFile } from './hash-file.ts';

export interface HashWorkerData {
  algorithm: string;
}

export type TimedFileHash = FileHash & { computeDurationMs: number };

const { algorithm } = workerData as HashWorkerData;

/** Several files at a time, since most are read faster than a message crosses; the answers keep their order. */
parentPort?.on('message', (files: FileToHash[]) => {
  const hashes = files.map((file): TimedFileHash => {
    const startedAt = performance.now();
    const hash = hashFile(algorithm, file);
    return { ...hash, computeDurationMs: performance.now() - startedAt };
  });
  parentPort?.postMessage(hashes);
});
