import type { DatabaseSync } from 'node:sqlite';
import { openOrRebuild } from '../../core/db/open-or-rebuild.ts';
import type { DocumentFolder, FileHashes, FolderLook, FolderPlace, FolderScanOptions } from './contract.ts';
import { HashService, type HashServiceParts } from './hash/service.ts';
import { HashStore } from './hash/store.ts';
import type { FolderScanner } from './scan/scanner.ts';
import { countSnapshotDiff, diffSnapshots, type SnapshotChange } from './snapshots/diff.ts';
import { type MergedScan, mergeScanWithSnapshot } from './snapshots/merge-scan.ts';
import type { FolderSnapshot } from './snapshots/snapshot.ts';
import { SnapshotStore } from './snapshots/store.ts';
import { createPathFilter } from './workers/path-filter.ts';

export interface FollowedFolderNeeds extends Omit<HashServiceParts, 'store'> {
  scanner: Pick<FolderScanner, 'scan'>;
  hashAlgorithmVersion: string;
}

/** A folder with what is known of it: the files of the last look that was kept, and their hashes. */
export class FollowedFolder implements DocumentFolder {
  readonly hashes: FileHashes;
  readonly #place: FolderPlace;
  readonly #scanner: Pick<FolderScanner, 'scan'>;
  readonly #db: DatabaseSync;
  readonly #hashStore: HashStore;
  readonly #snapshots: SnapshotStore;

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
    this.hashes = new HashService({ ...parts, store: hashStore });
  }

  async look(options: FolderScanOptions): Promise<FolderLook> {
    const { projectId, folderPath: basePath } = this.#place;
    const { entries: scanned, unsupportedPaths } = await this.#scanner.scan(basePath, options);
    const previous = await this.#snapshots.getLatest(basePath);
    const { supportedExtensions, ...scope } = options;
    const merged = await mergeScanWithSnapshot({
      basePath,
      entries: scanned,
      previous,
      scopeKey: JSON.stringify([projectId, scope, supportedExtensions]),
      isWanted: createPathFilter(options),
      hashStore: this.#hashStore,
    });
    const { entries, treeEntries, snapshot, reconcileBlocked, retainedHashes, unreadablePaths } = merged;
    const changes = previous && (await diffSnapshots(previous, snapshot));
    return {
      entries,
      treeEntries,
      unsupportedPaths,
      unreadablePaths,
      reconcileBlocked,
      retainedHashes,
      ...findChangedPaths(changes, merged),
      diff: changes ? countSnapshotDiff(changes) : null,
      scannedCount: scanned.length,
      scanErrorCount: scanned.reduce((count, { error }) => (error ? count + 1 : count), 0),
      isWorthKeeping: !previous || changes?.length !== 0 || !coversTheSame(previous, snapshot),
      keep: () => this.#snapshots.save(snapshot),
    };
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

function coversTheSame(previous: FolderSnapshot, current: FolderSnapshot): boolean {
  const describe = ({ scanScopeKey, deferredScopes = [] }: FolderSnapshot) =>
    JSON.stringify([scanScopeKey, deferredScopes]);
  return describe(previous) === describe(current);
}
