import { expect, test } from 'vitest';
import { ProcessingQueue } from './processing-queue.ts';

test('what came last is read soon, and what waits longest is read, too', async () => {
  const order: number[] = [];
  const documents = {
    unfinished: () => Array.from({ length: 1000 }, (_, id) => id),
    byId: (id: number) => {
      order.push(id);
      return { filename: `${id}.txt`, content_type: 'text/plain' };
    },
    markFailed: () => {},
  };
  const needs = {
    documents,
    files: {
      workFolder: async () => ({ path: '', [Symbol.asyncDispose]: async () => {} }),
      document: String,
    },
    reader: { read: async () => ({}) },
    disk: { isReasonOf: () => false },
    settings: { processingWorkers: 2 },
    print: () => {},
  };
  const queue = new ProcessingQueue(needs as never);
  queue.add(5000);
  await expect.poll(() => order).toHaveLength(1001);
  expect(order.indexOf(5000)).toBeLessThan(5);
  expect(order.indexOf(10)).toBeLessThan(30);
  await queue.close();
});
