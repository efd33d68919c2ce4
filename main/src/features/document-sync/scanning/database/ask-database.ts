import { Worker } from 'node:worker_threads';
import { WorkerPool } from '../../../../core/threads/worker-pool.ts';
import type { DatabaseRequest, StoredSnapshot } from './database-worker.ts';

const IDLE_TIME_MS = 30_000;

const threads = new WorkerPool<DatabaseRequest, StoredSnapshot | undefined>({
  start: () => new Worker(new URL('./database-worker.ts', import.meta.url)),
  idleTimeMs: IDLE_TIME_MS,
  toExitError: (exitCode) => new Error(`The database's thread ended without an answer (${exitCode})`),
});

export const prepareDatabaseThread = () => threads.prepare(1);

/** Works on a project's database beside the main thread, which goes on reading it meanwhile. */
export function askDatabase(request: DatabaseRequest): Promise<StoredSnapshot | undefined> {
  return threads.ask(request);
}
