import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { AppError } from '#shared/errors/app-error.ts';
import type { DocumentStatus } from '#shared/service-api/documents.ts';
import type { RegisteredDocument } from './client.ts';
import { DocumentRegistry } from './registry.ts';
import { shouldUpload } from './should-upload.ts';

const documents = (...statuses: DocumentStatus[]): RegisteredDocument[] =>
  statuses.map((status, i) => ({ documentId: i, hash: `${i}`, status }));

let closing: AbortController;
beforeEach(() => {
  vi.useFakeTimers();
  closing = new AbortController();
});
afterEach(() => void vi.useRealTimers());

function openRegistry(listing: RegisteredDocument[]) {
  const service = { documents: listing, isDown: false, answerMs: 0 };
  const getDocuments = vi.fn(async () => {
    await new Promise((resolve) => setTimeout(resolve, service.answerMs));
    if (service.isDown) throw new AppError({ retryable: true });
    return service.documents;
  });
  const pushed: string[] = [];
  const reach: string[] = [];
  const registry = new DocumentRegistry({
    projectId: 1,
    serverClient: { getDocuments },
    sendDocumentUpdate: (_documents, { reason }) => pushed.push(reason),
    onServiceReach: (isAway) => reach.push(isAway ? 'away' : 'back'),
    onUnknownProject: () => {},
    signal: closing.signal,
  });
  return { registry, service, pushed, reach, calls: () => getDocuments.mock.calls.length };
}

test('a list serves for two seconds, and everybody who asks meanwhile', async () => {
  const { registry, service, pushed, calls } = openRegistry(documents('COMPLETED'));
  service.answerMs = 50;
  const both = Promise.all([registry.get(), registry.get(), registry.forceRefresh({ forceNotify: true })]);
  await vi.advanceTimersByTimeAsync(50);
  expect(await both).toEqual([service.documents, service.documents, service.documents]);
  await vi.advanceTimersByTimeAsync(1900);
  await registry.get();
  expect([calls(), pushed]).toEqual([1, ['changed', 'force_notify_joined']]);
  service.answerMs = 0;
  const forced = registry.forceRefresh();
  await vi.advanceTimersByTimeAsync(0);
  await forced;
  expect([calls(), pushed.length]).toEqual([2, 2]);
});

test('pages that ask while the service is away get the last list', async () => {
  const { registry, service, pushed } = openRegistry(documents('COMPLETED'));
  const ask = async () => {
    const answer = Promise.allSettled([registry.forceRefresh({ forceNotify: true })]);
    await vi.advanceTimersByTimeAsync(0);
    return (await answer)[0].status;
  };
  service.isDown = true;
  expect([await ask(), pushed.length]).toEqual(['rejected', 0]);
  service.isDown = false;
  expect([await ask(), pushed.length]).toEqual(['fulfilled', 1]);
  service.isDown = true;
  expect([await ask(), pushed.length]).toEqual(['rejected', 2]);
});

test('a list does not serve for longer because the clock is set back', async () => {
  const { registry, calls } = openRegistry(documents('COMPLETED'));
  const ask = async () => {
    const answer = registry.get();
    await vi.advanceTimersByTimeAsync(0);
    await answer;
  };
  await ask();
  vi.setSystemTime(Date.now() - 3_600_000);
  await vi.advanceTimersByTimeAsync(2000);
  await ask();
  expect(calls()).toBe(2);
});

test('the list is followed until the service has finished, through failures as well', async () => {
  const { registry, service, pushed, calls } = openRegistry(documents('PROCESSING', 'PENDING'));
  void registry.forceRefresh();
  await vi.advanceTimersByTimeAsync(25_000);
  expect(calls()).toBe(3);
  service.isDown = true;
  await vi.advanceTimersByTimeAsync(20_000);
  service.isDown = false;
  service.documents = documents('COMPLETED', 'FAILED');
  await vi.advanceTimersByTimeAsync(10_000);
  expect([calls(), pushed]).toEqual([6, ['changed', 'changed']]);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(calls()).toBe(7);
});

test('a service that does not answer is asked again, whatever it is working on, and told once it is back', async () => {
  const { registry, service, reach, calls } = openRegistry(documents('COMPLETED'));
  service.isDown = true;
  registry.forceRefresh().catch(() => {});
  await vi.advanceTimersByTimeAsync(15_000);
  service.isDown = false;
  await vi.advanceTimersByTimeAsync(20_000);
  expect([calls(), reach]).toEqual([4, ['away', 'away', 'back']]);
});

test('what was just uploaded is looked for sooner', async () => {
  const { registry, service, calls } = openRegistry(documents('PROCESSING'));
  void registry.followReading();
  await vi.advanceTimersByTimeAsync(500);
  void registry.followReading();
  await vi.advanceTimersByTimeAsync(1100);
  expect(calls()).toBe(3);
  service.documents = documents('COMPLETED');
  await vi.advanceTimersByTimeAsync(2100);
  expect(calls()).toBe(4);
  await vi.advanceTimersByTimeAsync(5000);
  expect(calls()).toBe(4);
});

test('nothing is fetched any more once the project is closed', async () => {
  const { registry, calls } = openRegistry(documents('PROCESSING'));
  void registry.get();
  await vi.advanceTimersByTimeAsync(0);
  closing.abort();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(calls()).toBe(1);
});

test('only what the service lacks is uploaded', () => {
  const listing = [...documents('PENDING', 'PROCESSING', 'FAILED', 'COMPLETED'), ...documents('COMPLETED')];
  expect(['0', '1', '2', '3', 'new'].map((hash) => shouldUpload(hash, listing))).toEqual([
    true,
    false,
    false,
    false,
    true,
  ]);
});
