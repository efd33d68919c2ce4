import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { DiagnosticRecord } from '#shared/diagnostics/event.ts';
import { diagnosticsRuntimeLimits } from '#shared/diagnostics/limits.ts';
import { diagnosticsLogger } from '../../../core/diagnostics/logger.ts';
import { createDocSyncDebugLogger } from './debug-logger.ts';
import { docSyncLog } from './doc-sync-log.ts';
import { createDocSyncTraceId, extensionOf, fileNameOf, sizeBucket, toEventSlug } from './values.ts';

const switches = diagnosticsRuntimeLimits as { documentSyncDiagnosticsEnabled: boolean };
let written: DiagnosticRecord[];

beforeEach(() => {
  written = [];
  vi.spyOn(diagnosticsLogger, 'log').mockImplementation((record) => void written.push(record));
});
afterEach(() => {
  switches.documentSyncDiagnosticsEnabled = false;
  vi.useRealTimers();
});

test('summaries and traces are always written, events of single files only on demand', () => {
  const logAll = () => {
    docSyncLog('document-sync', 'sync-job').info('sync_job_failed');
    docSyncLog('document-sync', 'job-manager').info('job_queue_state_changed');
    docSyncLog('scan', 'folder-scanner').warn('anything');
  };
  logAll();
  expect(written).toMatchObject([
    { module: 'document-sync.job-manager', level: 'info' },
    {
      module: 'document-sync.folder-scanner',
      level: 'warn',
      fingerprint: 'scan.document-sync.folder-scanner.anything',
    },
  ]);
  switches.documentSyncDiagnosticsEnabled = true;
  logAll();
  expect(written).toHaveLength(5);
});

test('a burst of debug lines is logged as its first line and one summary', () => {
  vi.useFakeTimers();
  switches.documentSyncDiagnosticsEnabled = true;
  const log = createDocSyncDebugLogger('job-manager');
  for (const line of ['first', 'second', 'third']) {
    log.batch('drain', line, 1000);
    vi.advanceTimersByTime(600);
  }
  expect(written.map(({ event }) => event)).toEqual(['debug_job_manager_drain_sample']);
  vi.advanceTimersByTime(400);
  expect(written[1]).toMatchObject({
    event: 'debug_job_manager_drain_batch_summary',
    repeatCount: 3,
    droppedCount: 2,
    payload: { firstMessage: 'first', lastMessage: 'third' },
  });
  log.batch('drain', 'alone', 1000);
  vi.runAllTimers();
  expect(written).toHaveLength(3);
});

test('a trace id contains the operation and the project', () => {
  expect(createDocSyncTraceId('sync cycle', 12)).toMatch(
    /^docsync_sync_cycle_project_12_[0-9a-z]+_[0-9a-z]{6}$/,
  );
  expect(createDocSyncTraceId('sync cycle')).toMatch(/^docsync_sync_cycle_global_/);
});

test.each([
  [toEventSlug, ' Polling - back off! ', 'polling_back_off'],
  [toEventSlug, '대기', 'unknown'],
  [fileNameOf, 'a\\b/c.pdf', 'c.pdf'],
  [fileNameOf, 'a/b/', 'a/b/'],
  [extensionOf, 'v1.2/Report.PDF', 'pdf'],
  [extensionOf, 'v1.2/README', ''],
  [extensionOf, '.env', ''],
  [extensionOf, 'draft.', ''],
])('%o of "%s" is "%s"', (derive, text, expected) => {
  expect(derive(text)).toBe(expected);
});

test.each([
  [1023, '<1KB'],
  [1024, '<1MB'],
  [104_857_600, '>=100MB'],
  [-1, 'unknown'],
  [Number.NaN, 'unknown'],
])('%d bytes are counted as %s', (bytes, bucket) => {
  expect(sizeBucket(bytes)).toBe(bucket);
});
