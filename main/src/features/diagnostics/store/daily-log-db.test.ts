import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { expect, test } from 'vitest';
import type { DiagnosticEvent } from '#shared/diagnostics/event.ts';
import { storedEvent } from '#shared/diagnostics/testing/stored-event.ts';
import { readNames, readRows } from '../testing/events.ts';
import { createTempDirectory } from '../testing/temp-directory.ts';
import { type DailyLogDb, openDailyLogDb } from './daily-log-db.ts';
import { buildEventFilter } from './event-filter.ts';
import { openLogDbReader } from './log-db-reader.ts';

function openStore(): DailyLogDb {
  return openDailyLogDb({ dbPath: join(createTempDirectory(), 'db', 'day.db'), now: () => 9 });
}

test('stores every field, and treats fields of a wrong type as missing', () => {
  const db = openStore();
  const wrong = { message: { text: 'x' }, repeatCount: 'many' } as unknown as Partial<DiagnosticEvent>;
  db.insertMany([
    storedEvent('full', {
      ts: 1,
      platform: 'darwin',
      message: '안녕',
      operationId: 'op',
      fingerprint: 'f',
      repeatCount: 2,
      sampled: false,
      payload: { a: [1] },
      payloadBytes: 9,
      droppedCount: 3,
    }),
    storedEvent('odd', { ts: 2, ...wrong }),
  ]);
  expect(readRows(db.dbPath)).toMatchObject([
    {
      id: 1,
      platform: 'darwin',
      message: '안녕',
      operation_id: 'op',
      fingerprint: 'f',
      repeat_count: 2,
      sampled: 0,
      payload_json: '{"a":[1]}',
      payload_bytes: 9,
      payload_truncated: 0,
      dropped_count: 3,
      created_at: 9,
    },
    { id: 2, event: 'odd', message: null, repeat_count: null, sampled: null, payload_json: null },
  ]);
  db.close();
});

test('inserts a batch completely or not at all', () => {
  const db = openStore();
  const impossible = storedEvent('b', { level: null } as unknown as Partial<DiagnosticEvent>);
  expect(() => db.insertMany([storedEvent('a'), impossible])).toThrow('NOT NULL');
  db.insertMany([storedEvent('c')]);
  expect(readNames(db.dbPath)).toEqual(['c']);
  db.close();
});

test('adds the platform column to older databases', () => {
  const dbPath = join(createTempDirectory(), 'old.db');
  openDailyLogDb({ dbPath }).close();
  const old = new DatabaseSync(dbPath);
  old.exec('DROP INDEX idx_log_events_platform_ts; ALTER TABLE log_events DROP COLUMN platform');
  old.exec(`INSERT INTO log_events (schema_version, ts, level, channel, process, module, event, created_at)
    VALUES (1, 1, 'info', 'app', 'main', 'm', 'kept', 1)`);
  old.close();

  const db = openDailyLogDb({ dbPath });
  db.insertMany([storedEvent('new', { ts: 2, platform: 'win32' })]);
  expect(readRows(dbPath).map(({ event, platform }) => [event, platform])).toEqual([
    ['kept', null],
    ['new', 'win32'],
  ]);
  db.close();
});

test('selects by time and channel in order without sorting', () => {
  const db = openStore();
  const channels = ['app', 'auth', 'scan', 'app', 'auth'] as const;
  db.insertMany(
    channels.map((channel, i) => storedEvent(`${5 - i}`, { ts: 5 - i, channel, payloadBytes: 10 * i })),
  );
  using reader = openLogDbReader(db.dbPath);
  const names = (filter: object) => [...reader.iterateEvents(filter)].map(({ event }) => event);
  expect(names({ fromTs: 2, toTs: 4 })).toEqual(['2', '3', '4']);
  expect(names({ fromTs: 2, channels: ['app', 'scan'] })).toEqual(['2', '3', '5']);
  expect(names({ channels: [] })).toHaveLength(5);
  expect([...reader.iterateSizesDesc({ fromTs: 4 })]).toEqual([
    { ts: 5, bytes: 320 },
    { ts: 4, bytes: 330 },
  ]);

  const { sql, values } = buildEventFilter({ fromTs: 1, toTs: 5, channels: ['app', 'auth'] });
  const plan = new DatabaseSync(db.dbPath);
  const steps = plan
    .prepare(`EXPLAIN QUERY PLAN SELECT * FROM log_events WHERE ${sql} ORDER BY ts, id`)
    .all(...values);
  expect(steps.map(({ detail }) => detail)).toEqual([
    expect.stringContaining('idx_log_events_ts (ts>? AND ts<?)'),
  ]);
  plan.close();
  db.close();
});

test('deletes exported events in chunks, and no newer ones', () => {
  const db = openStore();
  db.insertMany(Array.from({ length: 6 }, (_, i) => storedEvent(`${i}`, { ts: i })));
  const filter = { fromTs: 1 };
  expect([db.deleteExportedChunk(filter, 5, 3), db.deleteExportedChunk(filter, 5, 3)]).toEqual([3, 1]);
  expect(readNames(db.dbPath)).toEqual(['0', '5']);
  db.close();
});
