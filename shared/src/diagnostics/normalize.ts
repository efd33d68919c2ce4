import {
  DIAGNOSTIC_SCHEMA_VERSION,
  type DiagnosticEvent,
  type DiagnosticProcess,
  diagnosticChannels,
  diagnosticLevels,
  diagnosticProcesses,
  diagnosticUploadKinds,
} from './event.ts';
import { diagnosticsRuntimeLimits } from './limits.ts';
import { isTruncationRecord, truncatePayload } from './payload.ts';

/** Unvalidated: any field may be missing or of another type. */
export type DiagnosticInput = { readonly [Field in keyof DiagnosticEvent]?: unknown };

export type DiagnosticEventError =
  | 'unsupported_schema_version'
  | 'invalid_level'
  | 'invalid_channel'
  | 'invalid_process'
  | 'module_missing'
  | 'event_missing'
  | 'invalid_upload_kind';

export interface NormalizeContext {
  defaultProcess: DiagnosticProcess;
  now?: () => number;
}

export type NormalizeResult =
  { event: DiagnosticEvent; error?: undefined } | { event?: undefined; error: DiagnosticEventError };

const MAX_DATE_MS = 8.64e15;

/** Validates a record and converts it to the stored form. */
export function normalizeDiagnosticEvent(input: DiagnosticInput, context: NormalizeContext): NormalizeResult {
  const process = input.process ?? context.defaultProcess;
  const error = findError(input, process);
  if (error) return { error };

  const payload = limitPayload(input);
  const fields = {
    schemaVersion: DIAGNOSTIC_SCHEMA_VERSION,
    ts: isTime(input.ts) ? input.ts : (context.now ?? Date.now)(),
    level: input.level,
    channel: input.channel,
    process,
    platform: input.platform,
    module: input.module,
    event: input.event,
    message: input.message,
    operationId: input.operationId,
    requestId: input.requestId,
    uploadKind: input.uploadKind,
    diagnosticRunId: input.diagnosticRunId,
    fingerprint: input.fingerprint,
    repeatCount: input.repeatCount,
    sampled: input.sampled,
    payload: payload.value,
    payloadBytes: payload.bytes,
    payloadTruncated: payload.truncated,
    droppedCount: input.droppedCount,
  };
  return { event: withoutAbsentFields(fields) as unknown as DiagnosticEvent };
}

function findError(input: DiagnosticInput, process: unknown): DiagnosticEventError | undefined {
  if (isGiven(input.schemaVersion) && input.schemaVersion !== DIAGNOSTIC_SCHEMA_VERSION) {
    return 'unsupported_schema_version';
  }
  if (!isMember(diagnosticLevels, input.level)) return 'invalid_level';
  if (!isMember(diagnosticChannels, input.channel)) return 'invalid_channel';
  if (!isMember(diagnosticProcesses, process)) return 'invalid_process';
  if (!isFilledText(input.module)) return 'module_missing';
  if (!isFilledText(input.event)) return 'event_missing';
  if (isGiven(input.uploadKind) && !isMember(diagnosticUploadKinds, input.uploadKind)) {
    return 'invalid_upload_kind';
  }
  return undefined;
}

/**
 * Events of pages pass here twice. The second time their payload is already truncated, and its original size
 * is kept.
 */
function limitPayload(input: DiagnosticInput) {
  const payload = truncatePayload(input.payload, diagnosticsRuntimeLimits.eventPayloadMaxBytes);
  const wasTruncatedBefore =
    !payload.truncated && input.payloadTruncated === true && isTruncationRecord(payload.value);
  if (!wasTruncatedBefore || typeof input.payloadBytes !== 'number') return payload;
  return { value: payload.value, bytes: input.payloadBytes, truncated: true };
}

function withoutAbsentFields(fields: Record<string, unknown>): Record<string, unknown> {
  const present: Record<string, unknown> = {};
  for (const name in fields) {
    if (fields[name] !== undefined) present[name] = fields[name];
  }
  return present;
}

function isTime(value: unknown): value is number {
  return typeof value === 'number' && Math.abs(value) <= MAX_DATE_MS;
}

function isGiven(value: unknown): boolean {
  return value !== undefined && value !== null;
}

function isFilledText(value: unknown): boolean {
  return typeof value === 'string' && value.trim() !== '';
}

function isMember(members: readonly string[], value: unknown): boolean {
  return typeof value === 'string' && members.includes(value);
}
