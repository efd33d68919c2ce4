import type { DiagnosticChannel, DiagnosticUploadKind } from '#shared/diagnostics/event.ts';
import type { PresignAnswer, UploadTarget } from '#shared/service-api/diagnostics.ts';

/** The signed-in user. */
export interface UserContext {
  userId: string;
}

/** A request of the service for the recent events of a user. */
export interface CollectionRequest {
  /** Each request is handled at most once per run. */
  requestId: string;
  /** ISO 8601; the request is ignored after this time. */
  expiresAt: string;
  reasonCode: string;
  mode: 'on-demand';
  includeChannels: readonly DiagnosticChannel[];
  sinceMinutes: number;
  forceRollover: boolean;
  userId?: string | number;
}

export interface BundlePresignRequest {
  diagnosticRunId: string;
  requestId?: string;
  uploadKind: DiagnosticUploadKind;
  localDate: string;
  /** HH-MM-SS, for manual bundles. */
  localTime?: string;
  manifestSha256: string;
  files: readonly { name: string; bytes: number; sha256: string }[];
}

interface UploadAttempt {
  diagnosticRunId: string;
  requestId?: string;
  uploadKind: DiagnosticUploadKind;
  attempt: number;
}

export type UploadResult = UploadAttempt &
  (
    | { state: 'uploaded'; uploadPrefix?: string; manifestKey: string; eventsKey: string; error: null }
    | { state: 'retryScheduled' | 'failed'; error: string }
  );

interface BackendStatus {
  state: 'writer_failure';
  payload: object;
}

/** Uploads bundles and checks for requests to create one. */
export interface DiagnosticsUploadBackend {
  /** A disabled backend is never called. */
  readonly enabled: boolean;
  fetchPendingRequest(context: UserContext): Promise<CollectionRequest | undefined>;
  /** Marks the request as taken before the export begins. */
  claimRequest(requestId: string, idempotencyKey: string, context: UserContext): Promise<void>;
  presignUpload(request: BundlePresignRequest, context: UserContext): Promise<PresignAnswer>;
  uploadFile(target: UploadTarget, filePath: string): Promise<void>;
  reportUploadResult(result: UploadResult, context: UserContext): Promise<void>;
  reportStatus?(status: BackendStatus): Promise<void>;
}

export function createDisabledUploadBackend(): DiagnosticsUploadBackend {
  return {
    enabled: false,
    fetchPendingRequest: async () => undefined,
    claimRequest: async () => {},
    presignUpload: async () => ({ targets: [] }),
    uploadFile: async () => {},
    reportUploadResult: async () => {},
  };
}
