import { once } from 'node:events';
import { Worker } from 'node:worker_threads';
import { expect, test } from 'vitest';
import { AnsweringThreads } from './answering-threads.ts';

test('a question that cannot be asked leaves no thread behind', async () => {
  const thread = new Worker(`require('node:worker_threads').parentPort.on('message', () => {})`, {
    eval: true,
  });
  const threads = new AnsweringThreads<unknown, unknown>({
    start: () => thread,
    idleTimeMs: 1000,
    toExitError: () => new Error('ended'),
  });
  const ended = once(thread, 'exit');
  await expect(threads.ask(() => {})).rejects.toThrow('could not be cloned');
  await ended;
});
