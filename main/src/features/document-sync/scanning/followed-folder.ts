import path from 'node:path';
import type { DatabaseSync } from 'node:sqlite';
import { openOrRebuild } from '../../../core/db/open-or-rebuild.ts';
import type {
  DocumentFolder,
  FileHashes,
  FolderLook,
  FolderPlace,
  FolderScanEntry,
  FolderScanOptions,
} from './contract.ts';
import { HashService, type HashServiceParts } from './hash/service.ts';
import { HashStore } from './hash/store.ts';
import { createPathFilter } from './listing/path-filter.ts';
import type { FolderScan, FolderScanner } from './scan/scanner.ts';
import { countSnapshotDiff, diffSnapshots, type SnapshotChange } from './snapshots/diff.ts';
import { findGoneHashes } from './snapshots/find-gone.ts';
import { type MergedScan, mergeScanWithSnapshot } from './snapshots/merge-scan.ts';
import type { FolderSnapshot } from './snapshots/snapshot.ts';
import { SnapshotStore } from './snapshots/store.ts';

export interface FollowedFolderNeeds extends Omit<HashServiceParts, 'store'> {
  scanner: Pick<FolderScanner, 'scan'>;
  hashAlgorithmVersion: string;
}

const NO_CHANGES: Pick<
  FolderLook,
  'isUnchanged' | 'changed' | 'removed' | 'goneHashes' | 'diff' | 'isWorthSaving' | 'keep'
> = {
  isUnchanged: true,
  changed: new Set(),
  removed: new Set(),
  goneHashes: [],
  diff: { added: 0, modified: 0, removed: 0 },
  isWorthSaving: false,
  keep: async () => {},
};

/** A folder with what is known of it: the files of the last look that was kept, and their hashes. */
export class FollowedFolder implements DocumentFolder {
  readonly hashes: FileHashes;
  readonly #place: FolderPlace;
  readonly #scanner: Pick<FolderScanner, 'scan'>;
  readonly #db: DatabaseSync;
  readonly #hashStore: HashStore;
  readonly #snapshots: SnapshotStore;
  #kept: { scopeKey: string; scan: FolderScan; look: FolderLook } | undefined;
  /** Each of these folders may lie on a drive of its own. */
  #sources: readonly string[] = [];

  constructor({ scanner, hashAlgorithmVersion, ...parts }: FollowedFolderNeeds, place: FolderPlace) {
    this.#place = place;
    this.#scanner = scanner;
    const { db, hashStore, snapshots } = openOrRebuild(place.databasePath, (opened) => ({
      db: opened,
      hashStore: new HashStore(opened, { algorithmVersion: hashAlgorithmVersion }),
      snapshots: new SnapshotStore(opened),
    }));
    this.#db = db;
    this.#hashStore = hashStore;
    this.#snapshots = snapshots;
    const sourceOf = (filePath: string) =>
      this.#sources.find((source) => filePath.startsWith(source + path.sep)) ?? '';
    this.hashes = new HashService({ ...parts, store: hashStore, sourceOf });
  }

  async look(options: FolderScanOptions): Promise<FolderLook> {
    const { projectId, folderPath: basePath } = this.#place;
    const { supportedExtensions, scopeFolders = [], ...patterns } = options;
    this.#sources = scopeFolders;
    const scopeKey = JSON.stringify([projectId, { ...patterns, scopeFolders }, supportedExtensions]);
    const kept = this.#kept?.scopeKey === scopeKey ? this.#kept : undefined;
    const scan = await this.#scanner.scan(basePath, options, { before: kept?.scan });
    if (scan === kept?.scan) return kept.look;

    const { entries: scanned, unsupportedPaths } = scan;
    const previous = await this.#snapshots.getLatest(basePath);
    const merged = await mergeScanWithSnapshot({
      basePath,
      entries: scanned,
      previous,
      scopeKey,
      isWanted: createPathFilter(options),
      hashStore: this.#hashStore,
    });
    const { entries, treeEntries, snapshot, reconcileBlocked, retainedHashes, unreadablePaths } = merged;
    const changes = previous && (await diffSnapshots(previous, snapshot));
    // What another scope leaves out has not gone.
    const isComparable = previous?.scanScopeKey === scopeKey;
    const invalidCount = countErrors(entries);
    const isWorthSaving = !previous || changes?.length !== 0 || !coversTheSame(previous, snapshot);
    const look: FolderLook = {
      isUnchanged: false,
      entries,
      treeEntries,
      unsupportedPaths,
      unreadablePaths,
      reconcileBlocked,
      retainedHashes,
      ...findChangedPaths(changes, merged),
      goneHashes: changes && isComparable ? await findGoneHashes(changes, entries, this.#hashStore) : [],
      diff: changes ? countSnapshotDiff(changes) : null,
      scannedCount: scanned.length,
      validFileCount: entries.length - invalidCount,
      invalidFileCount: invalidCount + countErrors(scanned),
      isWorthSaving,
      keep: async () => {
        this.#kept = { scopeKey, scan, look: { ...look, ...NO_CHANGES } };
        this.#snapshots.remember(snapshot);
        if (isWorthSaving) await this.#snapshots.save(snapshot);
      },
    };
    return look;
  }

  findPaths(hashes: readonly string[]): Promise<string[]> {
    return this.#hashStore.findPaths(hashes);
  }

  async close(): Promise<void> {
    await this.#hashStore[Symbol.asyncDispose]();
    this.#db.close();
  }
}

function findChangedPaths(
  changes: readonly SnapshotChange[] | undefined,
  { snapshot, resumedPaths }: MergedScan,
): Pick<FolderLook, 'changed' | 'removed'> {
  const removed = new Set<string>();
  if (!changes) return { changed: new Set(snapshot.entries.keys()), removed };
  const changed = new Set(resumedPaths);
  for (const { type, entry } of changes) (type === 'removed' ? removed : changed).add(entry.path);
  return { changed, removed };
}

function countErrors(entries: readonly FolderScanEntry[]): number {
  return entries.reduce((count, { error }) => (error ? count + 1 : count), 0);
}

function coversTheSame(previous: FolderSnapshot, current: FolderSnapshot): boolean {
  const describe = ({ scanScopeKey, deferredScopes = [] }: FolderSnapshot) =>
    JSON.stringify([scanScopeKey, deferredScopes]);
  return describe(previous) === describe(current);
}
