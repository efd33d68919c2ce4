import { DIAGNOSTIC_SCHEMA_VERSION, type DiagnosticEvent } from '#shared/diagnostics/event.ts';
import { diagnosticsRuntimeLimits } from '#shared/diagnostics/limits.ts';
import { truncatePayload } from '#shared/diagnostics/payload.ts';

export interface WriterEventDetails {
  module?: string;
  event: string;
  fingerprint?: string;
  droppedCount?: number;
  payload: object;
}

/** Creates a warning about the log itself. */
export function buildWriterEvent(
  {
    module = 'diagnostics.writer',
    event,
    fingerprint = `${module}.${event}`,
    droppedCount,
    payload,
  }: WriterEventDetails,
  { platform, now }: { platform: string; now: () => number },
): DiagnosticEvent {
  const limited = truncatePayload(payload, diagnosticsRuntimeLimits.eventPayloadMaxBytes);
  return {
    schemaVersion: DIAGNOSTIC_SCHEMA_VERSION,
    ts: now(),
    level: 'warn',
    channel: 'diagnostic',
    process: 'main',
    platform,
    module,
    event,
    fingerprint,
    payload: limited.value,
    payloadBytes: limited.bytes,
    payloadTruncated: limited.truncated,
    ...(droppedCount !== undefined && { droppedCount }),
  };
}
