import type { DiagnosticEvent, DiagnosticRecord } from '#shared/diagnostics/event.ts';
import { openLogDbReader } from '../store/log-db-reader.ts';
import type { LogRow } from '../store/log-row.ts';

export function record(event: string, fields: Partial<DiagnosticRecord> = {}): DiagnosticRecord {
  return { level: 'info', channel: 'app', module: 'm', event, ...fields };
}

export function storedEvent(event: string, fields: Partial<DiagnosticEvent> = {}): DiagnosticEvent {
  return {
    schemaVersion: 1,
    ts: 0,
    level: 'info',
    channel: 'app',
    process: 'main',
    module: 'm',
    event,
    payloadBytes: 0,
    payloadTruncated: false,
    ...fields,
  };
}

export function readRows(dbPath: string | undefined): LogRow[] {
  if (!dbPath) throw new Error('no store is open');
  using reader = openLogDbReader(dbPath);
  return [...reader.iterateEvents({})];
}

export function readNames(dbPath: string | undefined): string[] {
  return readRows(dbPath).map(({ event }) => event);
}
