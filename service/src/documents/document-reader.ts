import { join } from 'node:path';
import type { HeapInfo } from 'node:v8';
import { Piscina } from 'piscina';
import type { Excerpt } from '#shared/service-api/evidence.ts';
import type { CitedOrder } from '../processing/excerpts/read-cited.ts';
import type { ExcerptOrder } from '../processing/excerpts/read-excerpt.ts';
import type { CitedPage, PagesOrder, PictureOrder } from '../processing/readers/pdf-pages.ts';
import type { Picture } from '../processing/shrink-picture.ts';
import type { DocumentFile } from '../processing/types.ts';
import type { ReadDocument } from './reading-thread.ts';

const TIME_LIMIT_MS = 2 * 60 * 1000;
const HEAP_LIMIT_MB = 1024;
/** Of a thread's memory beside its heap, where files and what is unpacked out of them lie. */
const BUFFER_LIMIT_BYTES = 500 * 1024 * 1024;
const WATCH_MS = 250;

/** Reads documents in threads, which keeps the service answering and survives what a document does to them. */
export class DocumentReader {
  readonly #threads: Piscina;
  readonly #bufferLimitBytes: number;
  readonly #watch = setInterval(() => this.#endGreedyThreads(), WATCH_MS).unref();

  constructor(threads: number, bufferLimitBytes = BUFFER_LIMIT_BYTES) {
    this.#bufferLimitBytes = bufferLimitBytes;
    this.#threads = new Piscina({
      filename: join(import.meta.dirname, 'reading-thread.ts'),
      minThreads: 0,
      maxThreads: threads,
      idleTimeout: 10_000,
      atomics: 'disabled',
      resourceLimits: { maxOldGenerationSizeMb: HEAP_LIMIT_MB },
    });
    // What still goes wrong with a document that was given up concerns nobody.
    this.#threads.on('error', () => {});
  }

  async read(file: DocumentFile, signal: AbortSignal): Promise<ReadDocument> {
    try {
      return await this.#run('readDocument', file, signal);
    } catch (error) {
      signal.throwIfAborted();
      if (isBeyondLimits(error)) return { remark: { error_key: 'DocumentTooLarge' } };
      throw error;
    }
  }

  readText(file: DocumentFile, signal: AbortSignal): Promise<string> {
    return this.#run('readText', file, signal);
  }

  readExcerpt(order: ExcerptOrder, signal: AbortSignal): Promise<Excerpt | null> {
    return this.#run('readExcerpt', order, signal);
  }

  /** No larger than a model can use. Rejects where it is no picture. */
  readPicture(path: string, mediaType: string, signal: AbortSignal): Promise<Picture> {
    return this.#run('shrinkPicture', { path, mediaType }, signal);
  }

  /** Reads anew what stands at cited places, one text for each. */
  readCited(order: CitedOrder, signal: AbortSignal): Promise<string[]> {
    return this.#run('readCited', order, signal);
  }

  findOnPages(order: PagesOrder, signal: AbortSignal): Promise<CitedPage[]> {
    return this.#run('findOnPages', order, signal);
  }

  drawPdfPage(order: PictureOrder, signal: AbortSignal): Promise<void> {
    return this.#run('drawPdfPage', order, signal);
  }

  close(): Promise<void> {
    clearInterval(this.#watch);
    return this.#threads.destroy();
  }

  #endGreedyThreads(): void {
    for (const thread of this.#threads.threads) {
      const end = ({ external_memory }: HeapInfo) =>
        external_memory > this.#bufferLimitBytes ? thread.terminate() : undefined;
      thread
        .getHeapStatistics()
        .then(end)
        .catch(() => {});
    }
  }

  #run(name: string, order: object, signal: AbortSignal) {
    return this.#threads.run(order, {
      name,
      signal: AbortSignal.any([signal, AbortSignal.timeout(TIME_LIMIT_MS)]),
    });
  }
}

/** Whether the work was ended for taking more time or memory than there is. */
function isBeyondLimits(error: unknown): boolean {
  const { name, code, message } = error as NodeJS.ErrnoException;
  return name === 'AbortError' || code === 'ERR_WORKER_OUT_OF_MEMORY' || /^worker exited/i.test(message);
}
