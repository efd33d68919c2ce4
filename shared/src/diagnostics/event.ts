/** Of the record's form; a record of another version is not understood. */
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

/** What happened, as every process records it and as it is stored. */
export interface DiagnosticEvent {
  schemaVersion: typeof DIAGNOSTIC_SCHEMA_VERSION;
  /** Milliseconds since the epoch. */
  ts: number;
  level: DiagnosticLevel;
  channel: DiagnosticChannel;
  process: DiagnosticProcess;
  /** The operating system's name as the main process reports it. */
  platform?: string;
  /** The component that logs, such as "local-db". */
  module: string;
  /** What happened, in snake_case. */
  event: string;
  message?: string;
  /** Of the multi-step operation that the event belongs to. */
  operationId?: string;
  requestId?: string;
  uploadKind?: DiagnosticUploadKind;
  diagnosticRunId?: string;
  /** The caller's grouping key; events that had to be dropped are counted under it. */
  fingerprint?: string;
  /** How many occurrences this one event stands for. */
  repeatCount?: number;
  sampled?: boolean;
  /** Any value with a JSON form. It is stored as it is: secrets never belong here. */
  payload?: unknown;
  payloadBytes: number;
  payloadTruncated: boolean;
  /** In summaries: how many events were dropped. */
  droppedCount?: number;
}

/** What a caller hands in; the rest is filled in on the way to the store. */
export type DiagnosticRecord = Partial<DiagnosticEvent> &
  Pick<DiagnosticEvent, 'level' | 'channel' | 'module' | 'event'>;

/** A record whose level comes from the logging method. */
export type DiagnosticDetails = Omit<DiagnosticRecord, 'level'>;
