import type { DIAGNOSTIC_SCHEMA_VERSION, DiagnosticUploadKind } from '#shared/diagnostics/event.ts';

/** The manifest of a bundle. The fields are written in this order. */
export interface DiagnosticManifest {
  manifestVersion: 1;
  diagnosticRunId: string;
  /** Id of the collection request. */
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
  /** Set if older events were left out. */
  truncated?: true;
  files: readonly [{ name: string; bytes: number; sha256: string }];
  schemaVersion: typeof DIAGNOSTIC_SCHEMA_VERSION;
}

export type ExportReason = 'daily-rollover' | 'manual-request';
