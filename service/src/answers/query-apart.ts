import { fork } from 'node:child_process';
import { join } from 'node:path';
import type { QueryAnswer, QueryOrder } from './query-process.ts';
import type { TableRows } from './types.ts';

/** Queries tables in a process of its own: nothing else ends a SELECT that never would. Rejects with what is wrong with it. */
export async function queryApart(order: QueryOrder, signal: AbortSignal): Promise<TableRows> {
  const child = fork(join(import.meta.dirname, 'query-process.ts'), {
    serialization: 'advanced',
    signal,
    killSignal: 'SIGKILL',
  });
  const { promise, resolve, reject } = Promise.withResolvers<QueryAnswer>();
  child.once('message', resolve).once('error', reject);
  child.once('exit', () => reject(new Error('It takes too long, or too much memory.')));
  child.send(order);
  const answer = await promise;
  if ('failure' in answer) throw new Error(answer.failure);
  return answer.found;
}
