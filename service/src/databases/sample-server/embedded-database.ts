import { once } from 'node:events';
import { join } from 'node:path';
import { Worker } from 'node:worker_threads';

/** A PostgreSQL database within this process, which has a single session for all. */
export interface EmbeddedDatabase {
  /** Resolves when it is made and nobody else uses it, with what lets the next one in. */
  take(): Promise<() => void>;
  answer(messages: Uint8Array): Promise<Uint8Array>;
  rollBack(): Promise<unknown>;
  close(): Promise<unknown>;
  /** Aborted once there is no such database any more. */
  ended: AbortSignal;
}

export interface DatabaseContent {
  /** SQL that makes its tables. */
  content: string;
  /** Whoever asks it later: may read all tables that the content doesn't keep from them. */
  username: string;
  /** The names of all databases of the server: each is one of its own in here, and knows the others by name only. */
  databases: readonly string[];
}

/** What its thread is asked: messages of PostgreSQL's protocol, or to end what a client has left open. */
export type Request = Uint8Array | 'roll back';

/** In a thread of its own: while it is made, and while it works, the thread does nothing else for seconds. */
export function makeDatabase(content: DatabaseContent): EmbeddedDatabase {
  const worker = new Worker(join(import.meta.dirname, 'embedded-database-thread.ts'), {
    workerData: content,
  });
  worker.unref();
  const ended = new AbortController();
  worker.once('exit', () => ended.abort());
  // Whoever waits for an answer hears of that.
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
