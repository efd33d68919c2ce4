import { isLocalSyncingAtom, jobFailuresAtom, pathToMd5Atom } from '#renderer/features/project/documents.ts';
import { folderStateAtom, projectIdAtom } from '#renderer/features/project/project.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { sortInSlices } from '#renderer/shared/sort-in-slices.ts';
import { TimeSlices } from '#shared/async/time-slices.ts';
import { readFailures } from '../file/file-state.ts';
import { type HashCounts, HashResolution } from './hash-resolution.ts';
import { createReporter } from './report-active-hashes.ts';

export interface SyncablePaths {
  /** What questions can cover once it is hashed and read. */
  all: ReadonlySet<string>;
  /** Those of them whose folder can't be read now. */
  deferred: ReadonlySet<string>;
}

/**
 * The content hashes of the open folder's files, of which the service hears: answers may use these contents and
 * no others. What can't be read at present stays as it was, unless it is known to have changed.
 */
export class ActiveHashes {
  readonly #resolution = new HashResolution();
  readonly #reporter = createReporter(() => this.#resolution.elapsedMs);
  #hashes: ReadonlyMap<string, string> = new Map();
  #paths: SyncablePaths | undefined;
  /** Paths without a hash. Made anew with every tree and whenever hashes are forgotten. */
  #missing = new Set<string>();
  /** Paths that could not be read at first, as that of a file which is written without pause. */
  #postponed = new Set<string>();
  #isBlocked = false;
  /** The paths of the last complete report. */
  #reportedPaths: ReadonlySet<string> | undefined;
  /** Whether a file has changed since the last report. */
  #hasOutdated = false;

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
    this.#postponed.clear();
    this.dropPaths();
    this.#resolution.reset();
  }

  /** Another tree is awaited, which need not have any of these files. */
  dropPaths(): void {
    this.#paths = undefined;
    this.#reportedPaths = undefined;
    this.#findMissing();
  }

  /** Asked for by a forced refresh: all of them, or that of one path. */
  forget(request: string): void {
    const hashes = new Map(request === 'all' ? [] : this.#hashes);
    hashes.delete(request);
    this.#hashes = hashes;
    if (request === 'all') this.#reportedPaths = undefined;
    this.#findMissing();
  }

  /**
   * The files of a new tree. The main process knows the hashes of those that can't be read now, but for files
   * that had changed before. A blocked tree says nothing of what the folder holds.
   */
  follow(paths: SyncablePaths, retainedHashes: Readonly<Record<string, string>>, isBlocked: boolean): void {
    if (paths.deferred.size > 0) {
      const hashes = new Map(this.#hashes);
      for (const path of paths.deferred) hashes.delete(path);
      for (const [path, hash] of Object.entries(retainedHashes)) hashes.set(path, hash);
      this.#publish(hashes);
    }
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
      if (hashes.has(path)) this.#hasOutdated = true;
      hashes.set(path, hash);
      this.#missing.delete(path);
      this.#postponed.delete(path);
    }
    this.#publish(hashes);
    this.#resolution.progress('hash_update', this.counts);
    return news.length;
  }

  /** From now on these keep nobody from hearing what else the folder holds. */
  async postpone(paths: readonly string[]): Promise<void> {
    const news = paths.filter((path) => this.#missing.has(path) && !this.#postponed.has(path));
    for (const path of news) this.#postponed.add(path);
    if (news.length > 0) await this.settle();
  }

  logProgress(): void {
    this.#resolution.progress('file_tree_update', this.counts);
  }

  /** Reports the hashes once all of them are known. Until then only changed files are reported. */
  async settle(): Promise<void> {
    if (!this.#paths) return;
    const { all } = this.#paths;
    const isComplete = this.#isComplete();
    if (isComplete) {
      pageStore.set(isLocalSyncingAtom, false);
      this.#resolution.finish(this.counts);
    }
    if (this.#isBlocked || pageStore.get(folderStateAtom) !== 'readable') return;
    if (isComplete) {
      this.#reportedPaths = all;
      await this.#report(all);
    } else if (!this.#reportedPaths) this.#reporter.invalidate();
    // Missing files may only have been moved to a path whose hash is not known yet.
    else if (this.#hasOutdated) await this.#report(new Set([...this.#reportedPaths, ...all]));
  }

  async #report(paths: ReadonlySet<string>): Promise<void> {
    const projectId = pageStore.get(projectIdAtom);
    if (projectId === null) return;
    this.#hasOutdated = false;
    const missing = this.#missing;
    const failures = pageStore.get(jobFailuresAtom);
    const slices = new TimeSlices();
    const hashes: string[] = [];
    for (const path of paths) {
      const hash = this.#hashes.get(path);
      if (hash && !readFailures.has(failures.get(path)?.errorKey ?? '')) hashes.push(hash);
      if (slices.isOver) await slices.next();
    }
    const sorted = await sortInSlices(hashes, compareHashes, slices);
    // Skipped if another tree came or the hashes were cleared meanwhile.
    if (missing === this.#missing) this.#reporter.submit({ projectId, hashes: sorted, key: sorted.join() });
  }

  /** Files that failed, that are out of reach or that never rest get no hash however long one waits. */
  #isComplete(): boolean {
    const failures = pageStore.get(jobFailuresAtom);
    for (const path of this.#missing) {
      const isHopeless = failures.has(path) || this.#postponed.has(path) || this.#paths?.deferred.has(path);
      if (!isHopeless) return false;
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
