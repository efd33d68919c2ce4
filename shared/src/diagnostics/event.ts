/** Version of the record format. Records of other versions are rejected. */
export const DIAGNOSTIC_SCHEMA_VERSION = 1;

export const diagnosticLevels = ['debug', 'info', 'warn', 'error', 'fatal'] as const;
export const diagnosticChannels = [
  'app',
  'startup',
  'auth',
  'folder-open',
  'perf',
  'loops',
  'network',
  'document-sync',
  'scan',
  'hash',
  'upload',
  'diagnostic',
] as const;
export const diagnosticProcesses = ['main', 'renderer', 'page-bridge'] as const;
export const diagnosticUploadKinds = ['daily', 'manual'] as const;

export type DiagnosticLevel = (typeof diagnosticLevels)[number];
export type DiagnosticChannel = (typeof diagnosticChannels)[number];
export type DiagnosticProcess = (typeof diagnosticProcesses)[number];
export type DiagnosticUploadKind = (typeof diagnosticUploadKinds)[number];

/** A log event as it is stored. */
export interface DiagnosticEvent {
  schemaVersion: typeof DIAGNOSTIC_SCHEMA_VERSION;
  /** Milliseconds since the epoch. */
  ts: number;
  level: DiagnosticLevel;
  channel: DiagnosticChannel;
  process: DiagnosticProcess;
  /** As reported by `process.platform`. */
  platform?: string;
  /** The component, such as "local-db". */
  module: string;
  /** Name of the event in snake_case. */
  event: string;
  message?: string;
  /** Groups the events of one operation. */
  operationId?: string;
  requestId?: string;
  uploadKind?: DiagnosticUploadKind;
  diagnosticRunId?: string;
  /** Groups equal events. Dropped events are counted by it. */
  fingerprint?: string;
  /** Number of occurrences that this event stands for. */
  repeatCount?: number;
  sampled?: boolean;
  /** Any JSON value. It is stored as it is and must not contain secrets. */
  payload?: unknown;
  payloadBytes: number;
  payloadTruncated: boolean;
  /** Number of dropped events, in summaries. */
  droppedCount?: number;
  /** Who was signed in. */
  accountId?: string;
}

/** An event as callers pass it; missing fields are filled in before it is stored. */
export type DiagnosticRecord = Partial<DiagnosticEvent> &
  Pick<DiagnosticEvent, 'level' | 'channel' | 'module' | 'event'>;

/** A record without its level, which the logging method provides. */
export type DiagnosticDetails = Omit<DiagnosticRecord, 'level'>;
