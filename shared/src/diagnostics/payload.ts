import { messageOf } from '../errors/describe-error.ts';
import type { DiagnosticEvent } from './event.ts';
import { diagnosticsRuntimeLimits } from './limits.ts';

export interface LimitedPayload {
  value: unknown;
  bytes: number;
  truncated: boolean;
}

const encoder = new TextEncoder();

/**
 * Replaces payloads that are too large by a description. Others are copied as plain JSON, so that later
 * changes by the caller don't affect queued events.
 */
export function truncatePayload(payload: unknown, maxBytes: number): LimitedPayload {
  let json: string | undefined;
  try {
    json = JSON.stringify(payload);
  } catch (error) {
    const value = { diagnosticPayloadTruncated: true, serializationError: messageOf(error) };
    return { value, bytes: utf8Bytes(JSON.stringify(value)), truncated: true };
  }
  if (json === undefined) return { value: undefined, bytes: 0, truncated: false };

  const bytes = utf8Bytes(json);
  if (bytes <= maxBytes) return { value: JSON.parse(json), bytes, truncated: false };
  const preview = json.slice(0, Math.min(diagnosticsRuntimeLimits.payloadPreviewMaxChars, maxBytes));
  return {
    value: { diagnosticPayloadTruncated: true, originalBytes: bytes, preview },
    bytes: maxBytes,
    truncated: true,
  };
}

/** Whether the payload was replaced by `truncatePayload`. */
export function isTruncationRecord(payload: unknown): boolean {
  return (
    typeof payload === 'object' &&
    payload !== null &&
    'diagnosticPayloadTruncated' in payload &&
    payload.diagnosticPayloadTruncated === true
  );
}

export function measureEventBytes(event: DiagnosticEvent): number {
  try {
    return utf8Bytes(JSON.stringify(event));
  } catch {
    return diagnosticsRuntimeLimits.eventPayloadMaxBytes;
  }
}

function utf8Bytes(text: string): number {
  return encoder.encode(text).byteLength;
}
