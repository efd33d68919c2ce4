import { join } from 'node:path';
import { Worker } from 'node:worker_threads';
import { openAnswerIndex } from './answer-index.ts';
import type { TableQuery, TableRows } from './types.ts';

export interface QueryOrder extends TableQuery {
  /** Where the index lies. */
  folder: string;
  maxMs: number;
}

export type QueryAnswer = { found: TableRows } | { failure: string };

process.once('message', ({ folder, maxMs, ...query }: QueryOrder) => {
  // Ends this process in any case, also should the service be gone by then.
  new Worker(join(import.meta.dirname, 'query-guard.ts'), { workerData: { maxMs } }).unref();
  process.send?.(run(folder, query), () => process.disconnect());
});

function run(folder: string, query: TableQuery): QueryAnswer {
  try {
    const index = openAnswerIndex(folder);
    const found = index.queryTables(query);
    index.close();
    return { found };
  } catch (error) {
    return { failure: (error as Error).message };
  }
}
