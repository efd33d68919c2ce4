import { once } from 'node:events';
import { join } from 'node:path';
import { Worker } from 'node:worker_threads';

/** A PostgreSQL database in this process. It has only one session, which all clients share. */
export interface EmbeddedDatabase {
  /** Resolves when the database is ready and free, with a function that releases it. */
  take(): Promise<() => void>;
  answer(messages: Uint8Array): Promise<Uint8Array>;
  rollBack(): Promise<unknown>;
  close(): Promise<unknown>;
  /** Aborted when the database has been closed. */
  ended: AbortSignal;
}

export interface DatabaseContent {
  /** SQL that makes its tables. */
  content: string;
  /** The account that may read all tables, unless the content revokes it. */
  username: string;
  /** The names of all databases of the server. Each is a separate instance that only lists the others. */
  databases: readonly string[];
}

/** The messages to its thread: those of PostgreSQL's protocol, or a request to end an open transaction. */
export type Request = Uint8Array | 'roll back';

/** Runs in a worker thread, since creating it and queries block the thread for seconds. */
export function makeDatabase(content: DatabaseContent): EmbeddedDatabase {
  const worker = new Worker(join(import.meta.dirname, 'embedded-database-thread.ts'), {
    workerData: content,
  });
  worker.unref();
  const ended = new AbortController();
  worker.once('exit', () => ended.abort());
  // The error is reported by the pending request.
  worker.on('error', () => {});
  const nextMessage = async () => (await once(worker, 'message', { signal: ended.signal }))[0];
  const ask = (request: Request) => {
    const answer = nextMessage();
    worker.postMessage(request);
    return answer;
  };
  const made = nextMessage();
  made.catch(() => {});
  let last = Promise.resolve();
  return {
    async take() {
      await made;
      const before = last;
      const { promise, resolve } = Promise.withResolvers<void>();
      last = promise;
      await before;
      return resolve;
    },
    answer: ask,
    rollBack: () => ask('roll back'),
    close: () => worker.terminate(),
    ended: ended.signal,
  };
}
