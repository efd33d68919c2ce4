import { createHash } from 'node:crypto';
import { mkdirSync, readdirSync, readFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { gunzipSync } from 'node:zlib';
import { expect, test } from 'vitest';
import type { DiagnosticEvent } from '#shared/diagnostics/event.ts';
import { storedEvent } from '#shared/diagnostics/testing/stored-event.ts';
import { openDailyLogDb } from '../store/daily-log-db.ts';
import { createTempDirectory } from '../testing/temp-directory.ts';
import { type ExportBundleOptions, exportDiagnosticBundle } from './export-bundle.ts';

const at = new Date(2025, 2, 7, 14, 5, 9).getTime();

function createExport(
  events: DiagnosticEvent[],
  options: Partial<ExportBundleOptions> = {},
): ExportBundleOptions {
  const directory = createTempDirectory();
  const dbPath = join(directory, 'day.db');
  const db = openDailyLogDb({ dbPath });
  db.insertMany(events);
  db.close();
  return {
    dbPath,
    outputRoot: join(directory, 'exports'),
    uploadKind: 'manual',
    exportReason: 'manual-request',
    userId: 'kim/42 x',
    appVersion: '1.2.3',
    platform: 'darwin',
    localDate: '2025-03-07',
    toTs: at,
    ...options,
  };
}

const hashOf = (data: Buffer) => createHash('sha256').update(data).digest('hex');

test('writes one line per event and a matching manifest', async () => {
  const events = [
    storedEvent('later', { ts: at - 1, channel: 'scan', sampled: true }),
    storedEvent('first', { ts: at - 9, channel: 'auth', payload: { a: 1 }, payloadBytes: 7 }),
    storedEvent('outside', { ts: at + 1 }),
  ];
  const options = createExport(events);
  const db = new DatabaseSync(options.dbPath);
  db.exec(`UPDATE log_events SET payload_json = '{' WHERE event = 'later'`);
  db.close();
  const bundle = await exportDiagnosticBundle(options);

  const eventsFile = readFileSync(bundle.eventsPath);
  const text = gunzipSync(eventsFile).toString();
  expect(text.split('\n').map((line) => JSON.parse(line))).toEqual([
    {
      schemaVersion: 1,
      ts: at - 9,
      tsIso: new Date(at - 9).toISOString(),
      level: 'info',
      channel: 'auth',
      process: 'main',
      module: 'm',
      event: 'first',
      payload: { a: 1 },
      payloadBytes: 7,
      payloadTruncated: false,
    },
    expect.objectContaining({
      event: 'later',
      sampled: true,
      payload: { diagnosticPayloadParseFailed: true },
    }),
  ]);

  const manifestFile = readFileSync(bundle.manifestPath);
  const manifest = JSON.parse(manifestFile.toString());
  expect(basename(bundle.eventsPath)).toBe('kim_42_x-2025-03-07-140509.jsonl.gz');
  expect(bundle).toMatchObject({ manifestSha256: hashOf(manifestFile), maxRowId: 2 });
  expect(manifest).toMatchObject({
    userId: 'kim/42 x',
    channels: ['auth', 'scan'],
    eventCount: 2,
    range: { from: new Date(at - 9).toISOString(), to: new Date(at).toISOString() },
    files: [{ name: basename(bundle.eventsPath), bytes: eventsFile.length, sha256: hashOf(eventsFile) }],
  });
  expect(manifest).not.toHaveProperty('truncated');
});

test('a day without events gives an empty file', async () => {
  const describedRange = { fromTs: at - 100, toTs: at };
  const { eventsPath, manifest, maxRowId } = await exportDiagnosticBundle(
    createExport([], {
      uploadKind: 'daily',
      exportReason: 'daily-rollover',
      toTs: undefined,
      describedRange,
    }),
  );
  expect(basename(eventsPath)).toBe('kim_42_x-2025-03-07.jsonl.gz');
  expect(gunzipSync(readFileSync(eventsPath))).toHaveLength(0);
  expect(manifest).toMatchObject({
    eventCount: 0,
    channels: [],
    range: { from: new Date(at - 100).toISOString() },
  });
  expect(maxRowId).toBeUndefined();
});

test('an export that is too large keeps the newest events', async () => {
  const events = Array.from({ length: 10 }, (_, i) =>
    storedEvent(`${i}`, { ts: at - 10 + i, payloadBytes: 680 }),
  );
  const { manifest, exportedRange } = await exportDiagnosticBundle(
    createExport(events, { maxRawBytes: 3500 }),
  );
  expect(manifest).toMatchObject({
    eventCount: 3,
    truncated: true,
    range: { from: new Date(at - 3).toISOString() },
  });
  expect(exportedRange.fromTs).toBe(at - 3);
});

test('a failed export leaves no manifest, and the store stays usable', async () => {
  const events = Array.from({ length: 5000 }, (_, i) =>
    storedEvent(`${i}`, { ts: i, message: 'x'.repeat(200) }),
  );
  const options = createExport(events, { diagnosticRunId: 'run' });
  const bundleDirectory = join(options.outputRoot, 'manual', 'run');
  mkdirSync(join(bundleDirectory, 'kim_42_x-2025-03-07-140509.jsonl.gz'), { recursive: true });
  await expect(exportDiagnosticBundle(options)).rejects.toThrow('EISDIR');
  expect(readdirSync(bundleDirectory)).toHaveLength(1);
  const db = openDailyLogDb(options);
  expect(db.deleteExportedChunk({}, 5000, 9999)).toBe(5000);
  db.close();
});
