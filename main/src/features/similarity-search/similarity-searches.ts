import { Worker } from 'node:worker_threads';
import { AppError } from '#shared/errors/app-error.ts';
import type { FileNameMatch, PageMatch } from '#shared/ipc/namespaces/similarity-search.ts';
import { WorkerPool } from '../../core/threads/worker-pool.ts';
import type { FileNameSearch } from './workers/file-name-matcher.ts';
import type { PageSearch } from './workers/page-text-matcher.ts';
import type { SimilaritySearch } from './workers/similarity-search-worker.ts';

/** There is one search per keystroke. */
const IDLE_TIME_MS = 10_000;

/** Runs each search in a worker thread, so that the main process stays responsive. */
export class SimilaritySearches {
  readonly #threads = new WorkerPool<SimilaritySearch, unknown>({
    start: () => new Worker(new URL('./workers/similarity-search-worker.ts', import.meta.url)),
    idleTimeMs: IDLE_TIME_MS,
    toExitError: (exitCode) =>
      new AppError({
        code: ['SimilaritySearch', 'WorkerExit'],
        message: `[runSearchInWorker] 워커가 코드 ${exitCode}로 종료됨`,
        exitCode,
      }),
  });

  runSearchInWorker(search: PageSearch): Promise<PageMatch[]> {
    return this.#run({ kind: 'page', ...search });
  }

  runFileNameSearchInWorker(search: FileNameSearch): Promise<FileNameMatch[]> {
    return this.#run({ kind: 'fileNames', ...search });
  }

  async #run<Match>(search: SimilaritySearch): Promise<Match[]> {
    return (await this.#threads.ask(search)) as Match[];
  }
}
