import { diagnosticsRuntimeLimits as limits } from '#shared/diagnostics/limits.ts';
import { isSameFile } from '../../../core/user-files/is-same-file.ts';
import type { FolderScanEntry } from '../scanning/contract.ts';
import { INSUFFICIENT_STORAGE, isSuccess, type StorageErrorDocument } from './storage-errors.ts';

interface Changes {
  /** As the latest scan has found the file that had changed since. */
  entry: FolderScanEntry;
  consecutiveCount: number;
  windowStartedAt: number;
  /** Null while the file has not changed too often. */
  cooldownUntil: number | null;
}

/** Postpones the upload of files that keep changing, by path. */
export class UnstableFiles {
  readonly #changes = new Map<string, Changes>();

  /** 0 when the file may be tried. */
  remainingMs(path: string): number {
    const { cooldownUntil = null } = this.#changes.get(path) ?? {};
    if (cooldownUntil === null) return 0;
    const remaining = cooldownUntil - performance.now();
    if (remaining <= 0) this.#changes.delete(path);
    return Math.max(0, remaining);
  }

  /** What a scan has found counts once, however often it is tried. */
  recordChange(entry: FolderScanEntry): { consecutiveCount: number; isCooldownStarted: boolean } {
    const now = performance.now();
    const previous = this.#changes.get(entry.path);
    if (previous && isSameFile(previous.entry, entry)) {
      return { consecutiveCount: previous.consecutiveCount, isCooldownStarted: false };
    }
    const goesOn =
      previous && now - previous.windowStartedAt <= limits.documentSyncUploadUnstableFailureWindowMs;
    const consecutiveCount = goesOn ? previous.consecutiveCount + 1 : 1;
    const isCooldownStarted = consecutiveCount >= limits.documentSyncUploadUnstableFailureThreshold;
    this.#changes.set(entry.path, {
      entry,
      consecutiveCount,
      windowStartedAt: goesOn ? previous.windowStartedAt : now,
      cooldownUntil: isCooldownStarted ? now + limits.documentSyncUploadUnstableCooldownMs : null,
    });
    return { consecutiveCount, isCooldownStarted };
  }

  countOf(path: string): number {
    return this.#changes.get(path)?.consecutiveCount ?? 0;
  }

  forget(path: string): void {
    this.#changes.delete(path);
  }
}

export interface StorageRefusal {
  statusCode: number;
  document: StorageErrorDocument;
  expiresAt: number;
}

const FULL_STORAGE_REFUSALS = 3;

/**
 * Pauses uploads after several answers in a row that the storage is full, instead of sending whole folders
 * in vain.
 */
export class FullStorage {
  #refusalsInARow = 0;
  #refusal: StorageRefusal | undefined;

  recordAnswer(statusCode: number, document: StorageErrorDocument = {}): void {
    if (isSuccess(statusCode)) this.#refusalsInARow = 0;
    if (statusCode !== INSUFFICIENT_STORAGE || ++this.#refusalsInARow < FULL_STORAGE_REFUSALS) return;
    const expiresAt = performance.now() + limits.documentSyncUploadNonRetryableCooldownMs;
    this.#refusal = { statusCode, document, expiresAt };
  }

  get refusal(): StorageRefusal | undefined {
    return this.#refusal && this.#refusal.expiresAt > performance.now() ? this.#refusal : undefined;
  }
}

/** Does not upload a content again that the storage has just rejected, whatever its path. */
export class RefusedContents {
  readonly #refusals = new Map<string, StorageRefusal>();

  add(hash: string, statusCode: number, document: StorageErrorDocument): void {
    const expiresAt = performance.now() + limits.documentSyncUploadNonRetryableCooldownMs;
    this.#refusals.set(hash, { statusCode, document, expiresAt });
  }

  find(hash: string): StorageRefusal | undefined {
    const refusal = this.#refusals.get(hash);
    if (!refusal || refusal.expiresAt > performance.now()) return refusal;
    this.#refusals.delete(hash);
    return undefined;
  }
}
