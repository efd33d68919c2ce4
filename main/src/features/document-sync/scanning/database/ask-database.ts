import { Worker } from 'node:worker_threads';
import { WorkerPool } from '../../../../core/threads/worker-pool.ts';
import type { DatabaseAnswers, DatabaseRequest } from './database-worker.ts';

const IDLE_TIME_MS = 30_000;

const threads = new WorkerPool<DatabaseRequest, DatabaseAnswers[DatabaseRequest['kind']]>({
  start: () => new Worker(new URL('./database-worker.ts', import.meta.url)),
  idleTimeMs: IDLE_TIME_MS,
  toExitError: (exitCode) => new Error(`The database's thread ended without an answer (${exitCode})`),
});

export const prepareDatabaseThread = () => threads.prepare(1);

/** Works on a project's database beside the main thread, which goes on reading it meanwhile. */
export function askDatabase<Kind extends DatabaseRequest['kind']>(
  request: Extract<DatabaseRequest, { kind: Kind }>,
): Promise<DatabaseAnswers[Kind]> {
  return threads.ask(request) as Promise<DatabaseAnswers[Kind]>;
}
