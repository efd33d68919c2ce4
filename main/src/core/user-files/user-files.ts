import { Worker } from 'node:worker_threads';
import { withinTimeLimit } from '#shared/async/within-time-limit.ts';
import { pause } from '../async/pause.ts';
import { Semaphore } from '../async/semaphore.ts';
import { NotRespondingError, WorkerPool } from '../threads/worker-pool.ts';
import type { FileAnswer, FileCalls, FileQuestion } from './user-files-worker.ts';

export type { FileKind, FilePart, FileStatus } from './user-files-worker.ts';

const IDLE_TIME_MS = 30_000;
/** Long enough for a drive to spin up, or for a slow network. */
const TIME_LIMIT_MS = 30_000;
const MAX_CONCURRENT_CALLS = 4;
/** A call that takes longer lets the next one start: its drive is probably not responding. */
const SLOW_CALL_MS = 500;

const threads = new WorkerPool<FileQuestion, FileAnswer>({
  start: () => new Worker(new URL('./user-files-worker.ts', import.meta.url)),
  idleTimeMs: IDLE_TIME_MS,
  toExitError: (exitCode) => new Error(`The thread that reads files ended without an answer (${exitCode})`),
});
const turns = new Semaphore(MAX_CONCURRENT_CALLS);
const pending = new Map<string, Promise<unknown>>();

/**
 * Accesses the user's files and folders in worker threads of its own: a call to a drive that does not respond
 * blocks its thread, and the four threads of libuv serve all other file, DNS and compression work. Identical
 * pending calls share one result.
 */
export const userFiles = {
  stat: bind('stat'),
  lstat: bind('lstat'),
  realpath: bind('realpath'),
  checkReadable: bind('checkReadable'),
  checkListable: bind('checkListable'),
  freeSpace: bind('freeSpace'),
  readFolder: bind('readFolder'),
  readFile: bind('readFile'),
  readPart: bind('readPart'),
};

export const prepareUserFiles = () => threads.prepare(2);

/** Resolves once the drive of the folder responds, even if only with an error. */
export async function untilDriveResponds(folderPath: string): Promise<void> {
  while (true) {
    try {
      await userFiles.stat(folderPath);
      return;
    } catch (error) {
      if (!(error instanceof NotRespondingError)) return;
    }
  }
}

function bind<Call extends keyof FileCalls>(call: Call) {
  return async (...args: Parameters<FileCalls[Call]>): Promise<ReturnType<FileCalls[Call]>> => {
    const question: FileQuestion = [call, ...args];
    const key = JSON.stringify(question);
    const answer = pending.get(key) ?? ask(question).finally(() => pending.delete(key));
    pending.set(key, answer);
    const noAnswer = () => new NotRespondingError(`No answer from the drive of ${args[0]}`);
    return (await withinTimeLimit(answer, TIME_LIMIT_MS, noAnswer)) as ReturnType<FileCalls[Call]>;
  };
}

async function ask(question: FileQuestion): Promise<unknown> {
  const turn = await turns.acquire();
  const answer = threads.ask(question);
  void Promise.race([answer, pause(SLOW_CALL_MS)])
    .catch(() => {})
    .finally(() => turn[Symbol.dispose]());
  const { result, error } = await answer;
  if (error) throw Object.assign(new Error(error.message), error);
  return result;
}
