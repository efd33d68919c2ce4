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
 * Keeps a payload that fits and replaces any other by a record that says so. What is kept is a copy in
 * plain JSON values: events wait in queues and cross process borders, and what their caller changes in
 * the meantime must not reach them.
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

/** Whether a payload is what `truncatePayload` left of another one. */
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
