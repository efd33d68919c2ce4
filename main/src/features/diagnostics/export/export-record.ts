import type { LogRow } from '../store/log-row.ts';

/** Converts a stored event to a line of a bundle. */
export function toExportRecord(row: LogRow) {
  return {
    schemaVersion: row.schema_version,
    ts: row.ts,
    tsIso: new Date(row.ts).toISOString(),
    level: row.level,
    channel: row.channel,
    process: row.process,
    platform: row.platform ?? undefined,
    module: row.module,
    event: row.event,
    message: row.message ?? undefined,
    operationId: row.operation_id ?? undefined,
    fingerprint: row.fingerprint ?? undefined,
    repeatCount: row.repeat_count ?? undefined,
    sampled: toFlag(row.sampled),
    payload: row.payload_json ? parsePayload(row.payload_json) : undefined,
    payloadBytes: row.payload_bytes ?? undefined,
    payloadTruncated: toFlag(row.payload_truncated),
    droppedCount: row.dropped_count ?? undefined,
  };
}

function toFlag(value: number | null): boolean | undefined {
  return value === null ? undefined : value !== 0;
}

function parsePayload(json: string): unknown {
  try {
    return JSON.parse(json);
  } catch {
    return { diagnosticPayloadParseFailed: true };
  }
}
