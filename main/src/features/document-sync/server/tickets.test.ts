import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { TicketRequest, TicketResult } from './client.ts';
import { UploadTicketService } from './tickets.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const ticketFor = (md5Hash: string) => ({ md5Hash, filePath: `/문서/${md5Hash}.pdf` }) as TicketRequest;
const granted = (hash: string): TicketResult => ({
  kind: 'Ticket',
  hash,
  ticket: { hash, presignedUrl: 'http://storage', fields: {} },
});

function startTickets(
  answer = async (requests: readonly TicketRequest[]) => requests.map((r) => granted(r.md5Hash)),
) {
  const requestUploadTickets = vi.fn(answer);
  const tickets = new UploadTicketService({ requestUploadTickets });
  const batchSizes = () => requestUploadTickets.mock.calls.map(([requests]) => requests.length);
  return { tickets, batchSizes };
}

test('a lone file waits a second for company, fifty go at once', async () => {
  const { tickets, batchSizes } = startTickets();
  const all = Array.from({ length: 51 }, (_, i) => tickets.request(ticketFor(`${i}`)));
  await vi.advanceTimersByTimeAsync(999);
  expect(batchSizes()).toEqual([50]);
  await vi.advanceTimersByTimeAsync(1);
  expect(batchSizes()).toEqual([50, 1]);
  expect((await Promise.all(all)).map(({ hash }) => hash)).toEqual(all.map((_, i) => `${i}`));
});

test('every file gets the answer for its own content, whatever their order', async () => {
  const exclusive = { kind: 'Exclusive', status: null } as const;
  const { tickets, batchSizes } = startTickets(async () => [
    { ...exclusive, hash: 'refused', success: false, errorCode: 'TOO_LARGE' },
    { ...exclusive, hash: 'taken', success: true, status: 'PENDING' },
    { kind: 'AlreadyProcessed', hash: 'known' },
    granted('new'),
  ]);
  const hashes = ['new', 'new', 'known', 'taken', 'refused', 'left out'];
  const outcomes = Promise.allSettled(hashes.map((hash) => tickets.request(ticketFor(hash))));
  await vi.runAllTimersAsync();
  expect(batchSizes()).toEqual([5]);
  expect(await outcomes).toMatchObject([
    { value: { hash: 'new' } },
    { value: { hash: 'new' } },
    { reason: { code: ['UploadTicket', 'AlreadyProcessed'], message: 'Already processed: known' } },
    { reason: { code: ['UploadTicket', 'Exclusive'], message: 'Upload ticket server_exclusive: taken' } },
    { reason: { code: ['UploadTicket', 'Rejected'], meta: { serverErrorCode: 'TOO_LARGE' } } },
    { reason: { code: ['UploadTicket', 'Exclusive'], message: 'No ticket returned for hash: left out' } },
  ]);
});

test('three calls run at once; one that fails fails its own files alone', async () => {
  const answers: ((fail?: boolean) => void)[] = [];
  const { tickets, batchSizes } = startTickets(
    (requests) =>
      new Promise((resolve, reject) => {
        answers.push((fail) =>
          fail ? reject(new Error('503')) : resolve(requests.map((r) => granted(r.md5Hash))),
        );
      }),
  );
  const outcomes = Promise.allSettled(
    Array.from({ length: 200 }, (_, i) => tickets.request(ticketFor(`${i}`))),
  );
  await vi.advanceTimersByTimeAsync(5000);
  expect(batchSizes()).toHaveLength(3);
  answers[1]?.(true);
  await vi.advanceTimersByTimeAsync(0);
  expect(batchSizes()).toHaveLength(4);
  for (const answer of answers) answer();
  const failed = (await outcomes).flatMap(({ status }, i) => (status === 'rejected' ? [i] : []));
  expect(failed).toEqual(Array.from({ length: 50 }, (_, i) => 50 + i));
});

test('after a burst of ten, calls follow each other at a distance', async () => {
  const { tickets, batchSizes } = startTickets();
  const all = Array.from({ length: 600 }, (_, i) => tickets.request(ticketFor(`${i}`)));
  await vi.advanceTimersByTimeAsync(99);
  expect(batchSizes()).toHaveLength(10);
  await vi.advanceTimersByTimeAsync(1);
  expect(batchSizes()).toHaveLength(11);
  await vi.advanceTimersByTimeAsync(100);
  await Promise.all(all);
});
