import { expect, test, vi } from 'vitest';
import { ProcessingQueue } from './processing-queue.ts';

const needs = {
  files: {
    // `#process` takes the folder with `await using`, which needs this method.
    workFolder: async () => ({ path: '', [Symbol.asyncDispose]: async () => {} }),
    document: String,
  },
  reader: { read: async () => ({}) },
  disk: { isReasonOf: () => false },
  settings: { processingWorkers: 2 },
  print: () => {},
};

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
  const queue = new ProcessingQueue({ ...needs, documents } as never);
  queue.add(5000);
  await expect.poll(() => order).toHaveLength(1001);
  // Two lanes take 0 and 999 at once, before 5000 is added. Then come 1 and 5000, at index 3. The
  // oldest have every other turn, which puts 10 at index 20.
  expect(order.indexOf(5000)).toBeLessThan(5);
  expect(order.indexOf(10)).toBeLessThan(30);
  await queue.close();
});

test('a document that finds no room on the disk is read once there is some', async () => {
  const done: number[] = [];
  const full = new Error('The disk is full');
  const documents = {
    unfinished: () => [1, 2, 3],
    byId: (id: number) => ({ filename: `${id}.txt`, content_type: 'text/plain' }),
    markFailed: (id: number) => done.push(id),
  };
  // The first two reads are of 1 and 3, one in each lane. Both go back among the waiting.
  const read = vi
    .fn(async () => ({}))
    .mockRejectedValueOnce(full)
    .mockRejectedValueOnce(full);
  const disk = { isReasonOf: (error: unknown) => error === full, pause: async () => {} };
  const queue = new ProcessingQueue({ ...needs, documents, disk, reader: { read } } as never);
  await expect.poll(() => done.toSorted()).toEqual([1, 2, 3]);
  await queue.close();
});
