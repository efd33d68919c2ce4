import { isLocalSyncingAtom, jobFailuresAtom, pathToMd5Atom } from '#renderer/features/project/documents.ts';
import { projectIdAtom } from '#renderer/features/project/project.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { sortInSlices } from '#renderer/shared/sort-in-slices.ts';
import { TimeSlices } from '#shared/async/time-slices.ts';
import { type HashCounts, HashResolution } from './hash-resolution.ts';
import { createReporter } from './report-active-hashes.ts';

export interface SyncablePaths {
  /** What questions can cover once it is hashed and read. */
  all: ReadonlySet<string>;
  /** Those of them whose folder can't be read now. */
  deferred: ReadonlySet<string>;
}

/** The file itself keeps its content to itself: it is locked, or written all the time. */
const unreadable = new Set(['HashComputeError', 'FileChangedRetryExhausted']);

/**
 * The content hashes of the open folder's files. Once every file that can be read has one, the service hears
 * which contents the folder holds.
 */
export class ActiveHashes {
  readonly #resolution = new HashResolution();
  readonly #reporter = createReporter(() => this.#resolution.elapsedMs);
  #hashes: ReadonlyMap<string, string> = new Map();
  #paths: SyncablePaths | undefined;
  /** Paths without a hash. Made anew with every tree and whenever hashes are forgotten. */
  #missing = new Set<string>();
  #isBlocked = false;

  get counts(): HashCounts {
    const syncablePathCount = this.#paths?.all.size ?? 0;
    const missingHashCount = this.#missing.size;
    return { syncablePathCount, resolvedHashCount: syncablePathCount - missingHashCount, missingHashCount };
  }

  get size(): number {
    return this.#hashes.size;
  }

  reset(): void {
    this.#hashes = new Map();
    this.#paths = undefined;
    this.#isBlocked = false;
    this.#findMissing();
    this.#resolution.reset();
  }

  /** Asked for by a forced refresh: all of them, or that of one path. */
  forget(request: string): void {
    const hashes = new Map(request === 'all' ? [] : this.#hashes);
    hashes.delete(request);
    this.#hashes = hashes;
    this.#findMissing();
  }

  /** Those that the main process kept of files that can't be read now. */
  retain(hashes: Record<string, string>): void {
    const entries = Object.entries(hashes);
    if (entries.length > 0) this.#publish(new Map([...this.#hashes, ...entries]));
  }

  /** The files of a new tree. A blocked one is no complete picture: what it lacks need not be gone. */
  follow(paths: SyncablePaths, isBlocked: boolean): void {
    this.#paths = paths;
    this.#isBlocked = isBlocked;
    this.#findMissing();
    this.#resolution.start();
  }

  /** Answers how many of them are new. */
  take(updates: readonly [path: string, hash: string][]): number {
    const news = updates.filter(([path, hash]) => hash && this.#hashes.get(path) !== hash);
    if (news.length === 0) return 0;
    const hashes = new Map(this.#hashes);
    for (const [path, hash] of news) {
      hashes.set(path, hash);
      this.#missing.delete(path);
    }
    this.#publish(hashes);
    this.#resolution.progress('hash_update', this.counts);
    return news.length;
  }

  logProgress(): void {
    this.#resolution.progress('file_tree_update', this.counts);
  }

  /** Reports the folder's contents if they are all known. */
  async settle(): Promise<void> {
    if (!this.#paths) return;
    if (this.#isSettled()) pageStore.set(isLocalSyncingAtom, false);
    const missing = this.#missing;
    if (!this.#isComplete()) {
      this.#reporter.invalidate();
      return;
    }
    this.#resolution.finish(this.counts);
    const projectId = pageStore.get(projectIdAtom);
    if (projectId === null || this.#isBlocked) return;
    const slices = new TimeSlices();
    const hashes: string[] = [];
    for (const path of this.#paths.all) {
      const hash = this.#hashes.get(path);
      if (hash) hashes.push(hash);
      if (slices.isOver) await slices.next();
    }
    const sorted = await sortInSlices(hashes, compareHashes, slices);
    // Else another tree came, or the hashes were forgotten.
    if (missing === this.#missing) this.#reporter.submit({ projectId, hashes: sorted, key: sorted.join() });
  }

  /** Files that failed, or that are out of reach, get no hash however long one waits. */
  #isSettled(): boolean {
    const failures = pageStore.get(jobFailuresAtom);
    for (const path of this.#missing) {
      if (!failures.has(path) && !this.#paths?.deferred.has(path)) return false;
    }
    return true;
  }

  /** One locked file must not keep what was deleted beside it in the answers. */
  #isComplete(): boolean {
    const failures = pageStore.get(jobFailuresAtom);
    for (const path of this.#missing) {
      if (!unreadable.has(failures.get(path)?.errorKey ?? '')) return false;
    }
    return true;
  }

  #findMissing(): void {
    this.#missing = new Set();
    for (const path of this.#paths?.all ?? []) if (!this.#hashes.has(path)) this.#missing.add(path);
    this.#reporter.invalidate();
  }

  #publish(hashes: ReadonlyMap<string, string>): void {
    this.#hashes = hashes;
    pageStore.set(pathToMd5Atom, hashes);
  }
}

function compareHashes(a: string, b: string): number {
  return a < b ? -1 : Number(a > b);
}
