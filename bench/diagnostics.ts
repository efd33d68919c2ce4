import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { EventWriter } from '#main/features/diagnostics/writer/event-writer.ts';
import type { DiagnosticRecord } from '#shared/diagnostics/event.ts';
import { diagnosticsRuntimeLimits } from '#shared/diagnostics/limits.ts';

/**
 * What an event costs the code that logs it, in the median. Beside it stands the least that any log must
 * do with an event: bring it into text once.
 */

const SAMPLES = 2000;
const LIMIT_US = 20;
const queueMax = diagnosticsRuntimeLimits.writerQueueMaxCount;

const directory = mkdtempSync(join(tmpdir(), 'diagnostics-bench-'));
try {
  const records = createRecords(queueMax + SAMPLES);
  const atBest = measure(records.slice(-SAMPLES), (record) => void JSON.stringify(record));
  const rows = [
    { case: 'queue being written', ...(await measureWriter(records, { waiting: 0 })) },
    { case: 'queue half full', ...(await measureWriter(records, { waiting: queueMax / 2 })) },
    { case: 'queue full', ...(await measureWriter(records, { waiting: queueMax })) },
  ];
  console.table(
    Object.fromEntries(
      rows.map(({ case: name, median, p99 }) => [
        name,
        { 'median µs': median, 'p99 µs': p99, 'at best µs': atBest.median, 'limit µs': LIMIT_US },
      ]),
    ),
  );
  if (rows.some(({ median }) => median >= LIMIT_US)) process.exitCode = 1;
} finally {
  rmSync(directory, { recursive: true, force: true });
}

async function measureWriter(records: readonly DiagnosticRecord[], { waiting }: { waiting: number }) {
  const report = Promise.withResolvers<void>();
  const writer = new EventWriter({
    dbDir: join(directory, String(waiting)),
    platform: process.platform,
    now: Date.now,
    onAdmitted: () => {},
    onDayClosed: () => {},
    // While the report of a failed write is on its way, events only wait: this is how the queue fills.
    reportFailure: () => report.promise,
  });
  await writer.checkRollover();
  if (waiting > 0) {
    failOnce(writer);
    for (const record of records.slice(0, waiting)) writer.log(record);
  }
  const figures = measure(records.slice(waiting, waiting + SAMPLES), (record) => writer.log(record));
  report.resolve();
  await writer.dispose();
  return figures;
}

function failOnce(writer: EventWriter): void {
  const store = new DatabaseSync(writer.getActiveDbPath() ?? '');
  store.exec('ALTER TABLE log_events RENAME TO elsewhere');
  writer.log({ level: 'info', channel: 'app', module: 'bench', event: 'lost' });
  void writer.flush();
  store.exec('ALTER TABLE elsewhere RENAME TO log_events');
  store.close();
}

function measure<Item>(items: readonly Item[], work: (item: Item) => void) {
  const times = items.map((item) => {
    const start = performance.now();
    work(item);
    return (performance.now() - start) * 1000;
  });
  times.sort((a, b) => a - b);
  return { median: round(times[times.length >> 1]), p99: round(times[Math.floor(times.length * 0.99)]) };
}

function round(value = 0): number {
  return Math.round(value * 10) / 10;
}

/** A mix as the application logs it, of enough kinds that the limit of one kind is never reached. */
function createRecords(count: number): DiagnosticRecord[] {
  const levels = ['debug', 'info', 'info', 'info', 'warn'] as const;
  const channels = ['document-sync', 'loops', 'startup', 'network', 'diagnostic'] as const;
  return Array.from({ length: count }, (_, i) => ({
    level: levels[i % 5] ?? 'info',
    channel: channels[(i >> 3) % 5] ?? 'app',
    module: 'document-sync.scan',
    event: `folder_scan_step_${i % 300}`,
    operationId: `scan_${i >> 6}`,
    payload: {
      projectId: 42,
      folderPath: '/Users/kim/문서/2025년 상반기 계약서',
      durationMs: i % 977,
      counts: { files: i, folders: i % 100, skipped: 3 },
      extensions: ['pdf', 'docx', 'xlsx', 'hwp'],
    },
  }));
}
