import { setImmediate as yieldToEventLoop } from 'node:timers/promises';
import { summarizeError } from '#shared/diagnostics/errors.ts';
import type { ExportBundle, ExportedBundle } from '../export/export-bundle.ts';
import { diagnosticsStorageLimits } from '../storage-limits.ts';
import type { EventWriter } from '../writer/event-writer.ts';
import type { LogServiceEvent } from '../writer/service-events.ts';
import type { CollectionRequest, DiagnosticsUploadBackend, UserContext } from './backend.ts';
import type { BundleUploader } from './bundle-uploader.ts';

const DELETE_CHUNK_ROWS = 5000;

export interface CollectionOptions {
  backend: DiagnosticsUploadBackend;
  uploader: BundleUploader;
  exportBundle: ExportBundle;
  writer: Pick<EventWriter, 'flushAll' | 'getActiveDbPath' | 'openDate' | 'deleteExportedChunk'>;
  now: () => number;
  logServiceEvent: LogServiceEvent;
  resolveUserContext: () => Promise<UserContext | undefined>;
  runRetention: () => Promise<void>;
}

/** Handles the service's requests for the recent events of the signed-in user. */
export class Collection {
  readonly #options: CollectionOptions;
  readonly #handledRequests = new Set<string>();

  constructor(options: CollectionOptions) {
    this.#options = options;
  }

  async pollOnce(): Promise<void> {
    const { backend, logServiceEvent, resolveUserContext } = this.#options;
    if (!backend.enabled) return;
    const context = await resolveUserContext();
    if (!context) return;
    try {
      const request = await backend.fetchPendingRequest(context);
      if (request) await this.runCollectionRequest(request, context);
    } catch (error) {
      logServiceEvent('warn', 'collection_request_poll_failed', { error: summarizeError(error) });
    }
  }

  async runCollectionRequest(request: CollectionRequest, context: UserContext): Promise<void> {
    const { logServiceEvent, now, uploader } = this.#options;
    const { requestId } = request;
    if (this.#handledRequests.has(requestId)) {
      logServiceEvent('info', 'collection_request_duplicate_ignored', { requestId });
      return;
    }
    if (Date.parse(request.expiresAt) <= now()) {
      logServiceEvent('warn', 'collection_request_expired', { requestId });
      this.#handledRequests.add(requestId);
      return;
    }
    try {
      await this.#collect(request, context);
    } catch (failure) {
      const error = summarizeError(failure);
      logServiceEvent('error', 'collection_request_failed', { requestId, error });
      const diagnosticRunId = `failed_${requestId}`;
      const result = {
        diagnosticRunId,
        requestId,
        uploadKind: 'manual',
        state: 'failed',
        attempt: 1,
      } as const;
      await uploader.report({ ...result, error: error.message }, context);
    }
  }

  async #collect(request: CollectionRequest, context: UserContext): Promise<void> {
    const { exportBundle, logServiceEvent, now, runRetention, uploader, writer } = this.#options;
    const { requestId, includeChannels } = request;
    await this.#claim(requestId, context);
    logServiceEvent('info', 'collection_request_claimed', { requestId, includeChannels });
    await writer.flushAll();

    const toTs = now();
    const fromTs = Math.max(0, toTs - request.sinceMinutes * 60_000);
    const dbPath = writer.getActiveDbPath();
    const localDate = writer.openDate;
    if (!dbPath || !localDate) throw new Error('diagnostic active db unavailable');
    const bundle = await exportBundle({
      dbPath,
      uploadKind: 'manual',
      exportReason: 'manual-request',
      userId: context.userId,
      accountId: context.userId,
      localDate,
      requestId,
      fromTs,
      toTs,
      channels: includeChannels,
      maxRawBytes: diagnosticsStorageLimits.manualExportMaxRawBytes,
    });
    await uploader.uploadBundle(bundle, { uploadKind: 'manual', requestId, context, attempt: 1 });

    const deletedCount = await this.#deleteExported(dbPath, bundle);
    const { eventCount: exportedCount, truncated = false } = bundle.manifest;
    const { diagnosticRunId } = bundle;
    const payload = { requestId, diagnosticRunId, exportedCount, truncated, deletedCount };
    logServiceEvent('info', 'manual_export_rows_deleted', payload);
    await runRetention();
  }

  /** Another poll may return the same request before it is claimed. */
  async #claim(requestId: string, context: UserContext): Promise<void> {
    this.#handledRequests.add(requestId);
    try {
      await this.#options.backend.claimRequest(requestId, `diagnostics:${requestId}`, context);
    } catch (error) {
      this.#handledRequests.delete(requestId);
      throw error;
    }
  }

  /** Even if the upload failed: the events are in the bundle now. */
  async #deleteExported(dbPath: string, { exportedRange, maxRowId }: ExportedBundle): Promise<number> {
    if (maxRowId === undefined) return 0;
    let total = 0;
    while (true) {
      const deleted = this.#options.writer.deleteExportedChunk(
        dbPath,
        exportedRange,
        maxRowId,
        DELETE_CHUNK_ROWS,
      );
      total += deleted;
      if (deleted < DELETE_CHUNK_ROWS) return total;
      await yieldToEventLoop();
    }
  }
}
