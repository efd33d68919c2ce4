import { existsSync } from 'node:fs';
import { mkdir, rename, rm, stat, writeFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { summarizeError } from '#shared/diagnostics/errors.ts';
import type { DiagnosticUploadKind } from '#shared/diagnostics/event.ts';
import { diagnosticsRuntimeLimits } from '#shared/diagnostics/limits.ts';
import type { UploadTarget } from '#shared/service-api/diagnostics.ts';
import { formatLocalTime, MANIFEST_FILE, UPLOADED_MARKER } from '../export/bundle-files.ts';
import type { ExportedBundle } from '../export/export-bundle.ts';
import type { LogServiceEvent } from '../writer/service-events.ts';
import type { BundlePresignRequest, DiagnosticsUploadBackend, UploadResult, UserContext } from './backend.ts';

/** Name of the events file in the upload. */
const EVENTS_UPLOAD_NAME = 'logs.jsonl.gz';

export interface BundleUploaderOptions {
  backend: DiagnosticsUploadBackend;
  exportRoot: string;
  now: () => number;
  logServiceEvent: LogServiceEvent;
  runRetention: () => Promise<void>;
}

export interface UploadOrder {
  uploadKind: DiagnosticUploadKind;
  requestId?: string;
  /** Undefined if nobody is signed in. */
  context: UserContext | undefined;
  attempt: number;
}

/** Uploads bundles and retries with increasing delays. */
export class BundleUploader {
  readonly #options: BundleUploaderOptions;

  constructor(options: BundleUploaderOptions) {
    this.#options = options;
  }

  /** Makes one attempt. Errors are logged, not thrown. */
  async uploadBundle(bundle: ExportedBundle, order: UploadOrder): Promise<void> {
    const { backend, logServiceEvent } = this.#options;
    const { diagnosticRunId, directoryPath } = bundle;
    const { uploadKind, requestId, context, attempt } = order;
    if (!context || !backend.enabled) {
      logServiceEvent('info', 'diagnostic_bundle_local_only', { diagnosticRunId, uploadKind, directoryPath });
      return;
    }
    logServiceEvent('info', 'diagnostic_bundle_uploading', {
      diagnosticRunId,
      requestId,
      uploadKind,
      attempt,
    });
    const described = { diagnosticRunId, requestId, uploadKind, attempt };
    try {
      const { uploadPrefix, manifestKey, eventsKey } = await this.#send(bundle, order, context);
      const result = {
        ...described,
        state: 'uploaded',
        uploadPrefix,
        manifestKey,
        eventsKey,
        error: null,
      } as const;
      await this.report(result, context);
      const payload = { diagnosticRunId, requestId, uploadKind, manifestKey, eventsKey };
      logServiceEvent('info', 'diagnostic_bundle_uploaded', payload);
    } catch (error) {
      await this.#handleFailure(bundle, order, context, error);
    }
  }

  /** Reports the result of an attempt to the service; errors are ignored. */
  async report(result: UploadResult, context: UserContext): Promise<void> {
    try {
      await this.#options.backend.reportUploadResult(result, context);
    } catch (error) {
      const { diagnosticRunId, state } = result;
      const payload = { diagnosticRunId, state, error: summarizeError(error) };
      this.#options.logServiceEvent('warn', 'upload_result_report_failed', payload);
    }
  }

  async #send(bundle: ExportedBundle, order: UploadOrder, context: UserContext) {
    const { backend, now } = this.#options;
    const { uploadPrefix, targets } = await backend.presignUpload(
      await this.#describe(bundle, order),
      context,
    );
    const manifestTarget = findTarget(targets, MANIFEST_FILE);
    const eventsTarget = findTarget(targets, EVENTS_UPLOAD_NAME);
    await backend.uploadFile(eventsTarget, bundle.eventsPath);
    await backend.uploadFile(manifestTarget, bundle.manifestPath);
    // If the marker can't be written, the bundle is only kept longer.
    await writeFile(join(bundle.directoryPath, UPLOADED_MARKER), String(now())).catch(() => {});
    return { uploadPrefix, manifestKey: manifestTarget.objectKey, eventsKey: eventsTarget.objectKey };
  }

  async #describe(
    bundle: ExportedBundle,
    { uploadKind, requestId }: UploadOrder,
  ): Promise<BundlePresignRequest> {
    const { diagnosticRunId, manifest, manifestSha256, eventsSha256 } = bundle;
    const [manifestStats, eventsStats] = await Promise.all([
      stat(bundle.manifestPath),
      stat(bundle.eventsPath),
    ]);
    return {
      diagnosticRunId,
      ...(uploadKind === 'manual' && { requestId, localTime: formatLocalTime(this.#options.now(), '-') }),
      uploadKind,
      localDate: manifest.localDate,
      manifestSha256,
      files: [
        { name: MANIFEST_FILE, bytes: manifestStats.size, sha256: manifestSha256 },
        { name: EVENTS_UPLOAD_NAME, bytes: eventsStats.size, sha256: eventsSha256 },
      ],
    };
  }

  async #handleFailure(
    bundle: ExportedBundle,
    order: UploadOrder,
    context: UserContext,
    failure: unknown,
  ): Promise<void> {
    const { diagnosticRunId } = bundle;
    const { uploadKind, requestId, attempt } = order;
    const waitMs = diagnosticsRuntimeLimits.uploadRetryBackoffMs[attempt - 1];
    const state = waitMs === undefined ? 'failed' : 'retryScheduled';
    const error = summarizeError(failure);
    const payload = { diagnosticRunId, uploadKind, attempt, state, error };
    this.#options.logServiceEvent('warn', 'diagnostic_bundle_upload_failed', payload);
    await this.report(
      { diagnosticRunId, requestId, uploadKind, attempt, state, error: error.message },
      context,
    );
    if (waitMs === undefined) await this.#setAside(bundle);
    else this.#scheduleRetry(bundle, { ...order, attempt: attempt + 1 }, waitMs);
  }

  #scheduleRetry(bundle: ExportedBundle, order: UploadOrder, waitMs: number): void {
    setTimeout(() => {
      if (existsSync(bundle.eventsPath)) void this.uploadBundle(bundle, order);
    }, waitMs).unref();
  }

  async #setAside({ directoryPath }: ExportedBundle): Promise<void> {
    const failedRoot = join(this.#options.exportRoot, 'failed');
    const target = join(failedRoot, basename(directoryPath));
    try {
      await mkdir(failedRoot, { recursive: true });
      await rm(target, { recursive: true, force: true });
      await rename(directoryPath, target);
    } catch {
      // The bundle stays until it reaches the maximum age.
    }
    await this.#options.runRetention();
  }
}

function findTarget(targets: readonly UploadTarget[], fileName: string): UploadTarget {
  const target = targets.find((candidate) => candidate.fileName === fileName);
  if (!target) throw new Error('presigned upload target missing');
  return target;
}
