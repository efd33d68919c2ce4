import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { gunzipSync } from 'node:zlib';
import { describe, expect, test, vi } from 'vitest';
import type { DiagnosticInput } from '#shared/diagnostics/normalize.ts';
import { storedEvent } from '#shared/diagnostics/testing/stored-event.ts';
import { openDailyLogDb } from './store/daily-log-db.ts';
import { createTestService } from './testing/create-test-service.ts';
import { readNames, readRows, record } from './testing/events.ts';
import { createTempDirectory } from './testing/temp-directory.ts';

test('logs events from before its start once, and writes everything on dispose', async () => {
  const { service, logger, signals } = createTestService();
  logger.log(record('early'));
  service.init();
  service.init();
  expect(Object.values(signals).map(({ listenerCount }) => listenerCount)).toEqual([1, 1, 1, 1]);
  logger.log(record('during'));
  const path = service.getActiveDbPath();
  await service.dispose();
  logger.log(record('late'));
  expect(existsSync(`${path}-wal`)).toBe(false);
  expect(readNames(path).sort()).toEqual(['diagnostics.started', 'during', 'early']);
  expect(Object.values(signals).map(({ listenerCount }) => listenerCount)).toEqual([0, 0, 0, 0]);
});

describe('page batches', () => {
  const batch = {
    schemaVersion: 1,
    source: 'renderer',
    windowId: '',
    seqStart: 3,
    seqEnd: 4,
    sentAt: 1,
    events: [],
  };

  test('are stored with the page as source, and invalid events are skipped', async () => {
    const { service, signals } = createTestService();
    service.init();
    const events = [{ ...storedEvent('claims'), process: 'main' }, null, storedEvent('good')];
    signals.rendererBatch.emit({ batch: { ...batch, events, droppedSummary: { spin: 3 } }, senderId: 7 });
    await service.flush();
    const rows = readRows(service.getActiveDbPath()).filter(({ process }) => process === 'renderer');
    expect(rows.map(({ event }) => event).sort()).toEqual(['claims', 'good', 'renderer_drop_summary']);
    const summary = rows.find(({ event }) => event === 'renderer_drop_summary');
    expect(summary).toMatchObject({ fingerprint: 'spin', dropped_count: 3 });
    expect(JSON.parse(summary?.payload_json ?? '')).toEqual({
      windowId: '7',
      sourceSeqStart: 3,
      sourceSeqEnd: 4,
    });
  });

  test.each([
    undefined,
    'text',
    { ...batch, schemaVersion: 2 },
    { ...batch, source: 'main' },
    { ...batch, events: {} },
  ])('with an invalid format are rejected: %j', async (other) => {
    const { service, signals } = createTestService();
    service.init();
    signals.rendererBatch.emit({ batch: other, senderId: 7 });
    await service.flush();
    expect(readNames(service.getActiveDbPath())).toContain('renderer_batch_rejected');
  });
});

test('crashes are written immediately', () => {
  const { service, logger, signals } = createTestService();
  service.init();
  // More than one batch may hold.
  for (let i = 0; i < 60; i++) logger.log(record(`e${i}`, { channel: 'scan', payload: 'x'.repeat(8000) }));
  signals.rejection.emit('no reason');
  signals.pageGone.emit({ pageId: 3, reason: 'crashed', exitCode: 5 });
  signals.pageGone.emit({ pageId: 4, reason: 'clean-exit', exitCode: 0 });
  signals.exception.emit(new TypeError('boom'));
  const rows = readRows(service.getActiveDbPath()).filter(({ channel }) => channel === 'app');
  expect(rows.map(({ level, fingerprint }) => `${level} ${fingerprint}`).sort()).toEqual([
    'error main.unhandled_rejection',
    'fatal main.uncaught_exception.TypeError',
    'fatal renderer.gone.crashed',
    'info renderer.gone.clean-exit',
  ]);
});

test('events go to the anonymous file only while nobody is signed in, and only once', () => {
  const write = vi.fn((_event: DiagnosticInput) => {
    throw new Error('disk full');
  });
  let userId: string | undefined;
  const { service, logger } = createTestService({
    anonymousFallback: { write },
    getCachedUserId: () => userId,
  });
  logger.setPreInitFallback(() => {});
  logger.log(record('written before'));
  service.init();
  logger.log(record('anonymous'));
  userId = '42';
  logger.log(record('personal'));
  expect(write.mock.calls.map(([{ event }]) => event)).toEqual(['diagnostics.started', 'anonymous']);
});

test('maintenance exports past days completely and deletes their stores', async () => {
  const baseDir = createTempDirectory();
  const dbPath = join(baseDir, 'db', 'diagnostic-2025-03-06.db');
  const past = openDailyLogDb({ dbPath });
  const noon = new Date(2025, 2, 6, 12).getTime();
  const dayMs = 24 * 60 * 60 * 1000;
  past.insertMany([
    storedEvent('that day', { ts: noon }),
    storedEvent('after midnight', { ts: noon + dayMs }),
  ]);
  past.close();

  const { service } = createTestService({ baseDir });
  service.init();
  await service.runMaintenance();
  expect(readdirSync(join(baseDir, 'db')).filter((name) => name.includes('2025'))).toEqual([]);
  const [run = ''] = readdirSync(join(baseDir, 'exports', 'daily'));
  const bundle = join(baseDir, 'exports', 'daily', run);
  const text = gunzipSync(readFileSync(join(bundle, '42-2025-03-06.jsonl.gz'))).toString();
  expect(text.split('\n').map((line) => JSON.parse(line).event)).toEqual(['that day', 'after midnight']);
  expect(JSON.parse(readFileSync(join(bundle, 'manifest.json'), 'utf8'))).toMatchObject({
    localDate: '2025-03-06',
    range: {
      from: new Date(2025, 2, 6).toISOString(),
      to: new Date(2025, 2, 6, 23, 59, 59, 999).toISOString(),
    },
  });
  await service.flush();
  expect(readNames(service.getActiveDbPath())).toEqual([
    'diagnostics.started',
    'daily_exporting',
    'diagnostic_bundle_local_only',
    'diagnostics_maintenance_finished',
  ]);
});
