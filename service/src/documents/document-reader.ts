import { fileURLToPath } from 'node:url';
import { Piscina } from 'piscina';
import type { DocumentFile } from '../processing/types.ts';
import type { ReadDocument } from './reading-thread.ts';

const TIME_LIMIT_MS = 5 * 60 * 1000;
const MEMORY_LIMIT_MB = 1024;

/** Reads documents in threads, which keeps the service answering and survives what a document does to them. */
export class DocumentReader {
  readonly #threads: Piscina;

  constructor(threads: number) {
    this.#threads = new Piscina({
      filename: fileURLToPath(new URL('./reading-thread.ts', import.meta.url)),
      minThreads: 0,
      maxThreads: threads,
      idleTimeout: 10_000,
      atomics: 'disabled',
      resourceLimits: { maxOldGenerationSizeMb: MEMORY_LIMIT_MB },
    });
  }

  read(file: DocumentFile, signal: AbortSignal): Promise<ReadDocument> {
    return this.#run('readDocument', file, signal);
  }

  readText(file: DocumentFile, signal: AbortSignal): Promise<string> {
    return this.#run('readText', file, signal);
  }

  close(): Promise<void> {
    return this.#threads.destroy();
  }

  #run(name: string, file: DocumentFile, signal: AbortSignal) {
    return this.#threads.run(file, {
      name,
      signal: AbortSignal.any([signal, AbortSignal.timeout(TIME_LIMIT_MS)]),
    });
  }
}
