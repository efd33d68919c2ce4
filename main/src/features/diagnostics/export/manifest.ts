import type { DIAGNOSTIC_SCHEMA_VERSION, DiagnosticUploadKind } from '#shared/diagnostics/event.ts';

/** Describes a bundle; the order of the fields is the order in the file. */
export interface DiagnosticManifest {
  manifestVersion: 1;
  diagnosticRunId: string;
  /** Of the collection that asked for the bundle. */
  requestId?: string;
  uploadKind: DiagnosticUploadKind;
  createdAt: string;
  exportReason: ExportReason;
  userId: string;
  appVersion: string;
  platform: string;
  timezone: string;
  localDate: string;
  range: { from: string; to: string };
  channels: readonly string[];
  eventCount: number;
  /** Only present when older events had to be left out. */
  truncated?: true;
  files: readonly [{ name: string; bytes: number; sha256: string }];
  schemaVersion: typeof DIAGNOSTIC_SCHEMA_VERSION;
}

export type ExportReason = 'daily-rollover' | 'manual-request';
