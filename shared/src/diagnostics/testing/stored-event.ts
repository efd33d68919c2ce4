import type { DiagnosticEvent } from '../event.ts';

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
