import type { DiagnosticRecord } from '#shared/diagnostics/event.ts';
import { openLogDbReader } from '../store/log-db-reader.ts';
import type { LogRow } from '../store/log-row.ts';

export function record(event: string, fields: Partial<DiagnosticRecord> = {}): DiagnosticRecord {
  return { level: 'info', channel: 'app', module: 'm', event, ...fields };
}

export function readRows(dbPath: string | undefined): LogRow[] {
  if (!dbPath) throw new Error('no store is open');
  using reader = openLogDbReader(dbPath);
  return [...reader.iterateEvents({})];
}

export function readNames(dbPath: string | undefined): string[] {
  return readRows(dbPath).map(({ event }) => event);
}
