import path from 'node:path';
import { Worker } from 'node:worker_threads';
import { NotRespondingError, WorkerPool } from '../../../../core/threads/worker-pool.ts';
import { untilDriveResponds, userFiles } from '../../../../core/user-files/user-files.ts';
import type { FolderContent } from './folder-content.ts';
import type { FileRules, ScanError } from './folder-listing.ts';
import { validateGlobPattern } from './globs.ts';
import type { FolderToList } from './known-folders.ts';
import type { FoldersToList, ListedFolders } from './list-folders.ts';
import { createPathFilter, withAncestors } from './path-filter.ts';
import { type ScannedFile, type ScannedTree, updateTree } from './scanned-tree.ts';

export interface NativeScanResult {
  readonly entries: readonly ScannedFile[];
  /** Files of the folder whose extension is not among those asked for. */
  readonly unsupportedPaths: readonly string[];
  readonly errors: readonly ScanError[];
  /** Lets another scan with the same rules look for changes only. */
  readonly tree?: ScannedTree;
}

/** More of them would find what a network drive holds sooner, and leave less of the machine to people. */
const MAX_THREADS = 4;
/** Longer than the usual time between two looks at a folder. */
const IDLE_TIME_MS = 30_000;
/** A drive may have to wake up first. */
const PATIENCE_MS = 30_000;

const threads = new WorkerPool<FoldersToList, ListedFolders>({
  start: () => new Worker(new URL('./scan-worker.ts', import.meta.url)),
  idleTimeMs: IDLE_TIME_MS,
  toExitError: (exitCode) => new Error(`The scan ended without a result (${exitCode})`),
});

export const prepareScan = () => threads.prepare(1);

/** Folders whose drive has stopped responding. */
const unresponsiveFolders = new Set<string>();

/**
 * Lists the files of a folder, each path once, and what of it could not be read. Without scope folders it
 * covers the whole folder. Links are followed only where they are a scope folder or lead to one. If nothing has
 * changed since an earlier scan with the same rules, the result is the same object.
 */
export async function scanDirectoryScopedAsync(
  basePath: string,
  include: readonly string[],
  exclude: readonly string[],
  supportedExtensions: readonly string[],
  scopeFolders: readonly string[],
  before?: NativeScanResult,
): Promise<NativeScanResult> {
  const invalidPattern = [...include, ...exclude].find((pattern) => !validateGlobPattern(pattern));
  if (invalidPattern !== undefined) {
    const error = { path: invalidPattern, code: 'GlobPatternInvalid', message: 'Not a glob pattern' };
    return { entries: [], unsupportedPaths: [], errors: [error] };
  }
  const roots = outermostFolders(scopeFolders).filter(createPathFilter({ exclude }));
  const rules = { include, exclude, supportedExtensions };
  const walks = (await groupByDrive(basePath, roots)).map(
    (folders) => new FolderWalk(basePath, rules, folders, before?.tree),
  );
  await Promise.all(walks.map((walk) => walk.run()));

  const hasMissedSomething = walks.some((walk) => walk.hasMissedSomething);
  const cutOff = hasMissedSomething ? await findCutOffFolders(basePath, roots) : [];
  const errors = [...walks.flatMap((walk) => walk.errors), ...cutOff].sort(byPath);
  const contents = new Map(walks.flatMap((walk) => walk.contents));
  if (before?.tree && contents.size === 0 && isSameList(errors, before.errors)) {
    before.tree.round++;
    return before;
  }
  return { ...(await updateTree(roots, contents, before?.tree)), errors };
}

/** Links lead to other drives, one of which may not respond; all other folders share one drive. */
async function groupByDrive(basePath: string, roots: readonly string[]): Promise<string[][]> {
  if (roots.length < 2) return roots.map((root) => [root]);
  const groups = new Map<string, string[]>();
  for (const root of roots) {
    const [top = ''] = root.split(path.sep);
    const isOnItsOwn = await userFiles.lstat(path.join(basePath, top)).then(
      ({ kind }) => kind === 'link',
      () => true,
    );
    const key = isOnItsOwn ? top : '';
    groups.set(key, [...(groups.get(key) ?? []), root]);
  }
  return [...groups.values()];
}

/** Looks at folders of one drive, and spreads them over threads as soon as one would be long busy with them. */
class FolderWalk {
  /** Of the folders that are not as they were before. */
  contents: [path: string, content: FolderContent][] = [];
  errors: ScanError[] = [];
  hasMissedSomething = false;
  readonly #basePath: string;
  readonly #rules: FileRules;
  readonly #roots: readonly string[];
  readonly #before: ScannedTree | undefined;
  readonly #idleThreads = new Int32Array(new SharedArrayBuffer(Int32Array.BYTES_PER_ELEMENT)).fill(
    MAX_THREADS - 1,
  );
  readonly #shares: Promise<void>[] = [];

  constructor(basePath: string, rules: FileRules, roots: readonly string[], before: ScannedTree | undefined) {
    this.#basePath = basePath;
    this.#rules = rules;
    this.#roots = roots;
    this.#before = before;
  }

  async run(): Promise<void> {
    const folder = path.join(this.#basePath, this.#roots[0] ?? '');
    try {
      if (unresponsiveFolders.has(folder))
        throw new NotRespondingError(`No answer from the drive of ${folder}`);
      this.#shares.push(this.#listShare(this.#roots.map((root) => [root, this.#before?.places.get(root)])));
      // More of them come while the first ones are awaited.
      for (const share of this.#shares) await share;
    } catch (error) {
      if (!(error instanceof NotRespondingError)) throw error;
      this.#reportUnresponsive(error, folder);
    }
  }

  async #listShare(folders: readonly FolderToList[]): Promise<void> {
    const question = {
      basePath: this.#basePath,
      rules: this.#rules,
      folders,
      known: this.#before?.shared,
      round: this.#before?.round ?? 0,
      idleThreads: this.#idleThreads,
    };
    await threads.ask(question, {
      responseTimeoutMs: PATIENCE_MS,
      isLast: (listed) => {
        this.#add(listed);
        if (listed.foldersForOther.length > 0) {
          const share = this.#listShare(listed.foldersForOther);
          // Its failure counts once its turn has come.
          share.catch(() => {});
          this.#shares.push(share);
        }
        return listed.isLast;
      },
    });
    Atomics.add(this.#idleThreads, 0, 1);
  }

  #add({ contents, errors, hasMissedSomething }: ListedFolders): void {
    for (const content of contents) this.contents.push(content);
    for (const error of errors) this.errors.push(error);
    this.hasMissedSomething ||= hasMissedSomething;
  }

  /** The folders are not scanned again before their drive has responded to a single call. */
  #reportUnresponsive({ message, code }: NotRespondingError, folder: string): void {
    this.contents = [];
    this.hasMissedSomething = false;
    this.errors = this.#roots.map((root) => ({
      path: root || this.#basePath,
      code: 'StatFailed',
      message,
      kind: 'directory',
      systemCode: code,
    }));
    if (unresponsiveFolders.has(folder)) return;
    unresponsiveFolders.add(folder);
    void untilDriveResponds(folder).then(() => unresponsiveFolders.delete(folder));
  }
}

/**
 * What vanished during a scan was deleted, unless the way to it is gone: a drive that was unplugged must not
 * look like a folder without files.
 */
async function findCutOffFolders(basePath: string, roots: readonly string[]): Promise<ScanError[]> {
  const toError = (folder: string): ScanError => ({
    path: folder || basePath,
    code: 'NotFound',
    message: `Folder not found: ${path.join(basePath, folder)}`,
    kind: 'directory',
  });
  if (await isMissing(userFiles.checkListable(basePath))) return [toError('')];
  const cutOff: string[] = [];
  for (const root of roots) {
    for (const folder of withAncestors(root)) {
      if (await isLinkWithoutTarget(path.join(basePath, folder))) cutOff.push(root);
    }
  }
  return cutOff.map(toError);
}

async function isLinkWithoutTarget(absolutePath: string): Promise<boolean> {
  return !(await isMissing(userFiles.lstat(absolutePath))) && (await isMissing(userFiles.stat(absolutePath)));
}

/** Whatever else keeps it from being read, it is there. */
async function isMissing(question: Promise<unknown>): Promise<boolean> {
  try {
    await question;
    return false;
  } catch (error) {
    return ['ENOENT', 'ENOTDIR'].includes((error as NodeJS.ErrnoException).code ?? '');
  }
}

function byPath(a: ScanError, b: ScanError): number {
  return a.path < b.path ? -1 : Number(a.path > b.path);
}

function isSameList(a: readonly ScanError[], b: readonly ScanError[]): boolean {
  return a.length === b.length && a.every(({ path, code }, i) => path === b[i]?.path && code === b[i]?.code);
}

/** Those that lie neither within another one nor outside of the scanned folder. */
function outermostFolders(scopeFolders: readonly string[]): string[] {
  const folders = new Set(scopeFolders.map((folder) => path.join(folder, '.')));
  if (folders.size === 0 || folders.has('.')) return [''];
  return [...folders].filter((folder) => {
    const isOutside = path.isAbsolute(folder) || folder.split(path.sep)[0] === '..';
    return (
      !isOutside &&
      !withAncestors(folder)
        .slice(0, -1)
        .some((ancestor) => folders.has(ancestor))
    );
  });
}
