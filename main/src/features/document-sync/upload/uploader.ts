import { join } from 'node:path';
import { diagnosticsRuntimeLimits as limits } from '#shared/diagnostics/limits.ts';
import { pause } from '../../../core/async/pause.ts';
import { Semaphore } from '../../../core/async/semaphore.ts';
import { untilAborted } from '../../../core/async/until-aborted.ts';
import { ProxiedConnections, type ResolveProxy } from '../../../core/net/proxied-connections.ts';
import type { FolderScanEntry } from '../scanning/contract.ts';
import type { UploadTicket } from '../server/client.ts';
import { FullStorage, RefusedContents, UnstableFiles } from './cooldowns.ts';
import { assertSendable, UnsendableFile } from './file-check.ts';
import { AdaptiveUploadLimiter, type UploadPermit } from './pace/limiter.ts';
import { classifyStorageError, isPolicyExpired, isSuccess, WRONG_HASH } from './storage-errors.ts';
import { type UploadResult, uploadBatchTelemetry } from './telemetry.ts';
import { transferFile } from './transfer.ts';
import {
  invalidFields,
  refusedBefore,
  refusedByStorage,
  stillUnstable,
  UploadFailure,
  unsendable,
} from './upload-failure.ts';
import { hasInvalidFields } from './upload-fields.ts';
import { logDeferral, logRefusedBefore, logTransfer, logWindow } from './upload-log.ts';

const IDLE_TIMEOUT_MS = 120_000;

export interface UploadOptions {
  maxConcurrentUploads: number;
  initialConcurrentUploads: number;
  maxBytesInFlight: number;
  adaptiveWindowMs: number;
  adaptiveMinSamples: number;
  /** How long a file must be unchanged before it is uploaded; 0 uploads it at once. */
  stableCheckDelayMs: number;
}

export interface FileUploaderOptions extends Partial<UploadOptions> {
  /** Without it all connections are direct. */
  resolveProxy?: ResolveProxy;
}

/**
 * Uploads files that are unchanged since they were hashed, with a concurrency that adapts to the
 * connection.
 */
export class FileUploader {
  readonly #stableCheckDelayMs: number;
  readonly #connections: ProxiedConnections;
  readonly #stabilityChecks: Semaphore;
  readonly #limiter: AdaptiveUploadLimiter;
  readonly #unstableFiles = new UnstableFiles();
  readonly #refusedContents = new RefusedContents();
  readonly #fullStorage = new FullStorage();

  constructor({ resolveProxy = async () => 'DIRECT', ...options }: FileUploaderOptions = {}) {
    this.#connections = new ProxiedConnections(resolveProxy);
    const { maxConcurrentUploads = 32 } = options;
    this.#stableCheckDelayMs = options.stableCheckDelayMs ?? limits.documentSyncUploadStableCheckDelayMs;
    this.#stabilityChecks = new Semaphore(maxConcurrentUploads);
    this.#limiter = new AdaptiveUploadLimiter({
      maxFiles: maxConcurrentUploads,
      initialFiles: options.initialConcurrentUploads,
      maxBytesInFlight: options.maxBytesInFlight,
      windowMs: options.adaptiveWindowMs,
      minSamples: options.adaptiveMinSamples,
      onWindow: logWindow,
    });
  }

  /** Resolves once the storage has taken the file. */
  async upload(
    basePath: string,
    entry: FolderScanEntry,
    ticket: UploadTicket,
    signal: AbortSignal,
  ): Promise<void> {
    this.#leaveUnstableFile(entry);
    const { targetMaxFiles, maxBytesInFlight } = this.#limiter.snapshot();
    const token = uploadBatchTelemetry.begin(entry, {
      maxConcurrentUploads: targetMaxFiles,
      maxBytesInFlight,
    });
    const filePath = join(basePath, entry.path);
    let permit: UploadPermit | undefined;
    let result = interrupted('interrupted_during_preparation');
    try {
      this.#refuseKnownRefusal(entry, ticket);
      if (hasInvalidFields(entry, ticket)) throw invalidFields(entry);
      await this.#waitUntilStable(filePath, entry, signal);
      result = interrupted('interrupted_before_permit');
      permit = await this.#waitForPermit(entry, signal);
      result = interrupted('interrupted');
      uploadBatchTelemetry.start(token);
      result = await this.#transfer(filePath, entry, ticket, signal);
    } catch (error) {
      const failure = error instanceof UnsendableFile ? this.#toFailure(entry, error) : error;
      if (failure instanceof UploadFailure) result = failure.result;
      throw failure;
    } finally {
      uploadBatchTelemetry.finish(token, result);
      if (permit) this.#giveBack(permit, result);
    }
  }

  /** Lets a file that has changed too often be tried at once. */
  endPause(path: string): void {
    this.#unstableFiles.forget(path);
  }

  #leaveUnstableFile(entry: FolderScanEntry): void {
    const remainingMs = this.#unstableFiles.remainingMs(entry.path);
    if (remainingMs === 0) return;
    logDeferral(entry, 'unstable_cooldown', this.#unstableFiles.countOf(entry.path), remainingMs);
    throw stillUnstable(entry, remainingMs);
  }

  #refuseKnownRefusal(entry: FolderScanEntry, { hash }: UploadTicket): void {
    const refusal = this.#fullStorage.refusal ?? this.#refusedContents.find(hash);
    if (!refusal) return;
    logRefusedBefore(entry, refusal);
    throw refusedBefore(entry, refusal);
  }

  async #waitUntilStable(filePath: string, entry: FolderScanEntry, signal: AbortSignal): Promise<void> {
    if (this.#stableCheckDelayMs <= 0) return;
    using _permit = await this.#stabilityChecks.acquire(signal);
    const { mtimeMs, ctimeMs } = await assertSendable(filePath, entry);
    // Nearly all files were last changed long ago and need no wait.
    if (Date.now() - Math.max(mtimeMs, ctimeMs) >= this.#stableCheckDelayMs) return;
    await pause(this.#stableCheckDelayMs, signal);
    await assertSendable(filePath, entry);
  }

  async #waitForPermit(entry: FolderScanEntry, signal: AbortSignal): Promise<UploadPermit> {
    const { permit, cancel } = this.#limiter.acquire(entry);
    try {
      return await untilAborted(permit, signal);
    } catch (error) {
      cancel();
      // The permit may have been granted just before the upload was cancelled.
      void permit.then((granted) => this.#giveBack(granted, interrupted('interrupted_before_permit')));
      throw error;
    }
  }

  async #transfer(
    filePath: string,
    entry: FolderScanEntry,
    { hash, presignedUrl, fields }: UploadTicket,
    signal: AbortSignal,
  ): Promise<UploadResult> {
    await assertSendable(filePath, entry);
    this.#unstableFiles.forget(entry.path);
    const startedAt = Date.now();
    const upload = {
      url: presignedUrl,
      fields,
      filePath,
      fileSize: entry.size,
      mtimeMs: entry.mtimeMs,
      timeoutMs: IDLE_TIMEOUT_MS,
      signal,
    };
    const answer = await transferFile(upload, this.#connections);
    const { attempts, statusCode, errorBody, isRetryable } = answer;
    const failure = isSuccess(statusCode) ? undefined : refusedByStorage(entry, answer);
    logTransfer(entry, answer, { durationMs: Date.now() - startedAt, errorKind: failure?.result.errorKind });
    const document = classifyStorageError(errorBody);
    this.#fullStorage.recordAnswer(statusCode, document);
    if (!failure) return { attempts, statusCode };

    const isFinal =
      statusCode > 0 && statusCode < 500 && !isRetryable && !isPolicyExpired(statusCode, errorBody);
    // A wrong hash says nothing about the content itself.
    const isOtherContent = document?.code === WRONG_HASH;
    if (isFinal && document?.code && !isOtherContent) this.#refusedContents.add(hash, statusCode, document);
    throw failure;
  }

  #toFailure(entry: FolderScanEntry, error: UnsendableFile): UploadFailure {
    if (error.problem !== 'changed') return unsendable(entry, error);
    const { consecutiveCount, isCooldownStarted } = this.#unstableFiles.recordChange(entry);
    const cooldownMs = isCooldownStarted ? limits.documentSyncUploadUnstableCooldownMs : undefined;
    logDeferral(entry, 'file_changed_before_upload', consecutiveCount, cooldownMs);
    return unsendable(entry, error, cooldownMs);
  }

  #giveBack(permit: UploadPermit, { attempts, ...result }: UploadResult): void {
    const uploadMs = Date.now() - permit.acquiredAt;
    this.#limiter.release(permit, { ...result, retryCount: Math.max(0, attempts - 1), uploadMs });
  }
}

function interrupted(errorKind: string): UploadResult {
  return { attempts: 0, statusCode: null, errorKind };
}
