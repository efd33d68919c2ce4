import { existsSync, readdirSync, readFileSync, truncateSync, writeFileSync } from 'node:fs';
import { basename } from 'node:path';
import { expect, test, vi } from 'vitest';
import { storedEvent } from '#shared/diagnostics/testing/stored-event.ts';
import { openDailyLogDb } from '../store/daily-log-db.ts';
import { dailyDbPath } from '../store/store-files.ts';
import { createTempDirectory } from '../testing/temp-directory.ts';
import { createClosedDbProcessor } from './closed-db-processor.ts';

function createStore({ marker, done }: { marker?: string; done?: boolean } = {}) {
  const directory = createTempDirectory();
  const dbPath = dailyDbPath(directory, '2025-03-06');
  openDailyLogDb({ dbPath }).close();
  if (marker !== undefined) writeFileSync(`${dbPath}.exporting`, marker);
  if (done) writeFileSync(`${dbPath}.done`, '1');
  return { directory, closed: { dbPath, localDate: '2025-03-06' } };
}

const isOpen = () => false;
const failedOnce = JSON.stringify({ state: 'failed', attempts: 1, startedAt: 1 });

test.each([
  ['a new store is exported', {}, { kind: 'exported' }, 1],
  ['one that failed once is tried again', { marker: failedOnce }, { kind: 'exported' }, 1],
  ['one that was handled before only goes', { done: true }, { kind: 'deletedAfterDone' }, 0],
  [
    'one whose attempt died is not tried again',
    { marker: JSON.stringify({ state: 'running', attempts: 1 }) },
    { kind: 'discarded', reason: 'previous_attempt_crashed' },
    0,
  ],
  ['neither is one with a broken marker', { marker: '{' }, { reason: 'previous_attempt_crashed' }, 0],
  [
    'nor one that failed twice',
    { marker: JSON.stringify({ state: 'failed', attempts: 2 }) },
    { kind: 'discarded', reason: 'attempts_exhausted' },
    0,
  ],
])('%s', async (_name, state, outcome, exports) => {
  const { directory, closed } = createStore(state);
  const exportAndUpload = vi.fn(async () => {});
  const processor = createClosedDbProcessor({ exportAndUpload, isOpen, now: Date.now });
  expect(await processor.process(closed)).toMatchObject({ outcome, deleted: true });
  expect(exportAndUpload).toHaveBeenCalledTimes(exports);
  expect(readdirSync(directory)).toEqual([]);
});

test('a failed export keeps the store and records the attempt', async () => {
  const { closed } = createStore({ marker: failedOnce });
  const exportAndUpload = () => Promise.reject(new Error('disk full'));
  const processor = createClosedDbProcessor({ exportAndUpload, isOpen, now: () => 5 });
  expect(await processor.process(closed)).toMatchObject({
    outcome: { kind: 'failed', attempts: 2 },
    deleted: false,
  });
  expect(JSON.parse(readFileSync(`${closed.dbPath}.exporting`, 'utf8'))).toEqual({
    state: 'failed',
    attempts: 2,
    startedAt: 5,
  });
});

test('a store that is being processed is protected and not processed twice', async () => {
  const { closed } = createStore();
  const exported = Promise.withResolvers<void>();
  const processor = createClosedDbProcessor({
    exportAndUpload: () => exported.promise,
    isOpen,
    now: Date.now,
  });
  const first = processor.process(closed);
  expect(await processor.process(closed)).toMatchObject({ outcome: { kind: 'skipped' } });
  expect(processor.processingPaths()).toContain(`${closed.dbPath}-wal`);
  exported.resolve();
  expect(await first).toMatchObject({ outcome: { kind: 'exported' }, deleted: true });
  expect(processor.processingPaths()).toEqual([]);
});

test('a store that was reopened during its export is kept', async () => {
  const { directory, closed } = createStore();
  const exportAndUpload = vi.fn(async () => {});
  const processor = createClosedDbProcessor({ exportAndUpload, isOpen: () => true, now: Date.now });
  expect(await processor.process(closed)).toMatchObject({ outcome: { kind: 'exported' }, deleted: false });
  expect(readdirSync(directory)).toEqual([basename(closed.dbPath)]);
});

test('a store that is too large is summarised', async () => {
  const { closed } = createStore();
  const db = openDailyLogDb(closed);
  db.insertMany([
    storedEvent('many', { ts: 5, payloadBytes: 1 }),
    storedEvent('many', { ts: 3, payloadBytes: 1 }),
    storedEvent('large', { ts: 9, payloadBytes: 500 }),
  ]);
  db.close();
  writeFileSync(`${closed.dbPath}-wal`, '');
  // The size counts with the journal; an empty one of this length holds nothing.
  truncateSync(`${closed.dbPath}-wal`, 130 * 1024 * 1024);
  const processor = createClosedDbProcessor({
    exportAndUpload: () => Promise.reject(new Error('must not be exported')),
    isOpen,
    now: Date.now,
  });
  const many = { kind: 'app.m.many', count: 2, payloadBytes: 2, firstTs: 3, lastTs: 5 };
  const large = { kind: 'app.m.large', count: 1, payloadBytes: 500, firstTs: 9, lastTs: 9 };
  expect(await processor.process(closed)).toMatchObject({
    outcome: {
      kind: 'summarized',
      summary: {
        scannedRows: 3,
        estimatedRows: 3,
        budgetExceeded: false,
        firstTs: 3,
        lastTs: 9,
        topByCount: [many, large],
        topByBytes: [large, many],
      },
    },
    deleted: true,
  });
  expect(existsSync(closed.dbPath)).toBe(false);
});
