import { TimeSlices } from '#shared/async/time-slices.ts';
import type { FolderScanEntry, ScanEntryError } from '../contract.ts';
import type { HashStore } from '../hash/store.ts';
import { validateScanEntries } from '../scan/validate.ts';
import { normalizePathKey } from './path-key.ts';
import { buildSnapshot, type FolderSnapshot, type SnapshotEntry } from './snapshot.ts';

export interface ScanToMerge {
  basePath: string;
  entries: readonly FolderScanEntry[];
  previous?: FolderSnapshot;
  /** Tells what the scan was asked for. */
  scopeKey: string;
  /** Whether a file was asked for. An earlier scan may have followed other rules. */
  isWanted(path: string): boolean;
  hashStore?: Pick<HashStore, 'get'>;
}

export interface MergedScan {
  /** The files of the folder, those of unreadable folders as they were last seen. */
  entries: FolderScanEntry[];
  /** The same, followed by what could not be read. */
  treeEntries: FolderScanEntry[];
  snapshot: FolderSnapshot;
  /** Nothing could be read, and nothing is known from before. */
  reconcileBlocked: boolean;
  /** Of the files that were not seen this time, by path. */
  retainedHashes: Record<string, string>;
  /** Relative to the folder; "" for all of it. */
  unreadablePaths: readonly string[];
  /** Files of folders that can be read again. */
  resumedPaths: ReadonlySet<string>;
}

type ToKey = (path: string) => string;
/** What could not be read and why, by the keys of its paths. */
type FailedScopes = ReadonlyMap<string, ScanEntryError | undefined>;

/** A file that was not seen this time. */
interface Carried {
  entry: FolderScanEntry;
  key: string;
  /** The key of what could not be read: the file itself or a folder above it. */
  scope: string;
  hash: string | undefined;
}

/**
 * Completes a scan by what is known of the folders that it could not read, so that their files don't look
 * deleted.
 */
export async function mergeScanWithSnapshot(scan: ScanToMerge): Promise<MergedScan> {
  const { basePath, previous, scopeKey, hashStore } = scan;
  const toKey = normalizePathKey(basePath);
  const errors = scan.entries.filter((entry) => entry.error);
  const failedScopes: FailedScopes = new Map(errors.map((entry) => [toKey(entry.path), entry.error]));

  const seen = validateScanEntries(await leaveOutFailed(scan.entries, failedScopes, toKey));
  const resumedPaths = await findResumed(seen, new Set(previous?.deferredScopes), toKey);
  const isWanted = previous?.scanScopeKey === scopeKey ? () => true : scan.isWanted;
  const known = previous?.entries.values().filter(({ path }) => isWanted(path)) ?? [];
  const carried = await carryOver(known, failedScopes, toKey, hashStore);
  const entries = [...seen, ...carried.map(({ entry }) => entry)];

  return {
    entries,
    treeEntries: [...entries, ...describeFailed(basePath, errors, carried, toKey)],
    snapshot: {
      ...(await buildSnapshot(basePath, entries)),
      scanScopeKey: scopeKey,
      deferredScopes: [...failedScopes.keys()],
    },
    reconcileBlocked: failedScopes.has('') && entries.length === 0,
    retainedHashes: Object.fromEntries(
      carried.flatMap(({ entry, hash }) => (hash === undefined ? [] : [[entry.path, hash]])),
    ),
    unreadablePaths: errors.map(({ path }) => normalizePathKey(basePath, { display: true })(path)),
    resumedPaths,
  };
}

async function leaveOutFailed(
  entries: readonly FolderScanEntry[],
  failedScopes: FailedScopes,
  toKey: ToKey,
): Promise<readonly FolderScanEntry[]> {
  if (failedScopes.size === 0) return entries;
  const seen: FolderScanEntry[] = [];
  const slices = new TimeSlices();
  for (const entry of entries) {
    if (slices.isOver) await slices.next();
    if (!entry.error && findScope(failedScopes, toKey(entry.path)) === undefined) seen.push(entry);
  }
  return seen;
}

async function findResumed(
  entries: readonly FolderScanEntry[],
  deferredScopes: ReadonlySet<string>,
  toKey: ToKey,
): Promise<ReadonlySet<string>> {
  const resumed = new Set<string>();
  if (deferredScopes.size === 0) return resumed;
  const slices = new TimeSlices();
  for (const { path, error } of entries) {
    if (slices.isOver) await slices.next();
    if (!error && findScope(deferredScopes, toKey(path)) !== undefined) resumed.add(path);
  }
  return resumed;
}

async function carryOver(
  known: Iterable<SnapshotEntry>,
  failedScopes: FailedScopes,
  toKey: ToKey,
  hashStore: ScanToMerge['hashStore'],
): Promise<Carried[]> {
  const carried: Carried[] = [];
  if (failedScopes.size === 0) return carried;
  const slices = new TimeSlices();
  for (const entry of known) {
    if (slices.isOver) await slices.next();
    const key = toKey(entry.path);
    const scope = findScope(failedScopes, key);
    if (scope === undefined) continue;
    const deferredError = failedScopes.get(key);
    carried.push({
      entry: { ...entry, deferred: true, ...(deferredError && { deferredError }) },
      key,
      scope,
      hash: findHash(entry, hashStore),
    });
  }
  return carried;
}

function findHash(
  { path, size, mtimeMs, ctimeMs }: FolderScanEntry,
  hashStore: ScanToMerge['hashStore'],
): string | undefined {
  try {
    return hashStore?.get(path, size, mtimeMs, ctimeMs)?.hash;
  } catch {
    return undefined;
  }
}

/** What could not be read and isn't shown as a file from before. */
function describeFailed(
  basePath: string,
  errors: readonly FolderScanEntry[],
  carried: readonly Carried[],
  toKey: ToKey,
): FolderScanEntry[] {
  const toDisplayPath = normalizePathKey(basePath, { display: true });
  const carriedKeys = new Set(carried.map(({ key }) => key));
  const folderKeys = new Set(carried.filter(({ key, scope }) => key !== scope).map(({ scope }) => scope));
  return errors.flatMap((entry) => {
    const key = toKey(entry.path);
    if (carriedKeys.has(key)) return [];
    const isFolder = entry.kind === 'directory' || key === '' || folderKeys.has(key);
    return { ...entry, path: toDisplayPath(entry.path), ...(isFolder && { kind: 'directory' }) };
  });
}

/** The key itself or the nearest one above it that is among the scopes; the empty key stands for everything. */
function findScope(scopes: { has(key: string): boolean }, key: string): string | undefined {
  for (let part = key; ; part = part.slice(0, Math.max(0, part.lastIndexOf('/')))) {
    if (scopes.has(part)) return part;
    if (part === '') return undefined;
  }
}
