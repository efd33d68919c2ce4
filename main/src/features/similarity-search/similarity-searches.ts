import { once } from 'node:events';
import { Worker } from 'node:worker_threads';
import { AppError } from '#shared/errors/app-error.ts';
import type { FileNameMatch, PageMatch } from '#shared/ipc/namespaces/similarity-search.ts';
import type { FileNameSearch } from './workers/file-name-matcher.ts';
import type { PageSearch } from './workers/page-text-matcher.ts';

/** Searches come one a keystroke, and starting a thread takes as long as searching. */
const IDLE_TIME_MS = 10_000;

export type SimilaritySearch = ({ kind: 'page' } & PageSearch) | ({ kind: 'fileNames' } & FileNameSearch);

/** Runs each search in a thread of its own, so that the main process never waits for one. */
export class SimilaritySearches {
  #idleWorker: Worker | undefined;
  #idleTimer: NodeJS.Timeout | undefined;

  runSearchInWorker(search: PageSearch): Promise<PageMatch[]> {
    return this.#run({ kind: 'page', ...search });
  }

  runFileNameSearchInWorker(search: FileNameSearch): Promise<FileNameMatch[]> {
    return this.#run({ kind: 'fileNames', ...search });
  }

  async #run<Match>(search: SimilaritySearch): Promise<Match[]> {
    const worker = this.#takeIdleWorker() ?? startWorker();
    const matches = await answerOf<Match[]>(worker, search);
    this.#keepForNextSearch(worker);
    return matches;
  }

  #takeIdleWorker(): Worker | undefined {
    const worker = this.#idleWorker;
    this.#idleWorker = undefined;
    clearTimeout(this.#idleTimer);
    worker?.ref();
    return worker;
  }

  #keepForNextSearch(worker: Worker): void {
    void this.#takeIdleWorker()?.terminate();
    worker.unref();
    this.#idleWorker = worker;
    this.#idleTimer = setTimeout(() => this.#takeIdleWorker()?.terminate(), IDLE_TIME_MS).unref();
  }
}

function startWorker(): Worker {
  return new Worker(new URL('./workers/similarity-search-worker.ts', import.meta.url));
}

async function answerOf<Answer>(worker: Worker, question: unknown): Promise<Answer> {
  const settled = new AbortController();
  const ended = once(worker, 'exit', settled).then(([exitCode]) => {
    const message = `[runSearchInWorker] 워커가 코드 ${exitCode}로 종료됨`;
    throw new AppError({ code: ['SimilaritySearch', 'WorkerExit'], message, exitCode });
  });
  worker.postMessage(question);
  try {
    // Both fail with the error of a worker that fails.
    const [answer] = await Promise.race([once(worker, 'message', settled), ended]);
    return answer as Answer;
  } finally {
    settled.abort();
  }
}
