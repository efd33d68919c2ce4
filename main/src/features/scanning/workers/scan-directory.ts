import { lstat, stat } from 'node:fs/promises';
import path from 'node:path';
import { Worker } from 'node:worker_threads';
import { AnsweringThreads } from '../../../core/threads/answering-threads.ts';
import type { FileRules, ScanError } from './folder-listing.ts';
import { validateGlobPattern } from './globs.ts';
import type { FoldersToList, ListedFolders } from './list-folders.ts';
import { createPathFilter, withAncestors } from './path-filter.ts';

export interface ScannedFile {
  /** Relative to the scanned folder, with the platform's separator. */
  readonly path: string;
  readonly size: number;
  readonly mtimeMs: number;
}

export interface NativeScanResult {
  readonly entries: readonly ScannedFile[];
  /** Files of the folder whose extension is not among those asked for. */
  readonly unsupportedPaths: readonly string[];
  readonly errors: readonly ScanError[];
}

/** More of them would find what a network drive holds sooner, and leave less of the machine to people. */
const MAX_THREADS = 4;
/** Longer than the usual time between two looks at a folder. */
const IDLE_TIME_MS = 30_000;

const threads = new AnsweringThreads<FoldersToList, ListedFolders>({
  start: () => new Worker(new URL('./scan-worker.ts', import.meta.url)),
  idleTimeMs: IDLE_TIME_MS,
  toExitError: (exitCode) => new Error(`The scan ended without a result (${exitCode})`),
});

/**
 * Lists the files of a folder, each path once, and what of it could not be read. Without scope folders it
 * covers the whole folder. Links are followed only where they are a scope folder or lead to one.
 */
export async function scanDirectoryScopedAsync(
  basePath: string,
  include: readonly string[],
  exclude: readonly string[],
  supportedExtensions: readonly string[],
  scopeFolders: readonly string[],
): Promise<NativeScanResult> {
  const invalidPattern = [...include, ...exclude].find((pattern) => !validateGlobPattern(pattern));
  if (invalidPattern !== undefined) {
    const error = { path: invalidPattern, code: 'GlobPatternInvalid', message: 'Not a glob pattern' };
    return { entries: [], unsupportedPaths: [], errors: [error] };
  }
  const roots = outermostFolders(scopeFolders).filter(createPathFilter({ exclude }));
  const walk = new FolderWalk(basePath, { include, exclude, supportedExtensions });
  await walk.run(roots);
  const cutOff = walk.hasMissedSomething ? await findCutOffFolders(basePath, roots) : [];
  const { entries, unsupportedPaths, errors } = walk;
  return { entries, unsupportedPaths, errors: [...errors, ...cutOff] };
}

/** Spreads folders over threads as soon as one thread would be long busy with them. */
class FolderWalk {
  readonly entries: ScannedFile[] = [];
  readonly unsupportedPaths: string[] = [];
  readonly errors: ScanError[] = [];
  hasMissedSomething = false;
  readonly #basePath: string;
  readonly #rules: FileRules;
  readonly #idleThreads = new Int32Array(new SharedArrayBuffer(Int32Array.BYTES_PER_ELEMENT)).fill(
    MAX_THREADS,
  );
  readonly #shares: Promise<void>[] = [];
  #failure: unknown;

  constructor(basePath: string, rules: FileRules) {
    this.#basePath = basePath;
    this.#rules = rules;
  }

  async run(roots: readonly string[]): Promise<void> {
    if (roots.length === 0) return;
    Atomics.sub(this.#idleThreads, 0, 1);
    this.#shares.push(this.#listShare(roots));
    // More of them come while the first ones are awaited.
    for (const share of this.#shares) await share;
    if (this.#failure) throw this.#failure;
  }

  async #listShare(folders: readonly string[]): Promise<void> {
    const question = {
      basePath: this.#basePath,
      rules: this.#rules,
      folders,
      idleThreads: this.#idleThreads,
    };
    try {
      await threads.ask(question, {
        isLast: (listed) => {
          this.#add(listed);
          if (listed.foldersForOther.length > 0) this.#shares.push(this.#listShare(listed.foldersForOther));
          return listed.isLast;
        },
      });
      Atomics.add(this.#idleThreads, 0, 1);
    } catch (error) {
      this.#failure ??= error;
    }
  }

  #add({ paths, sizes, mtimesMs, unsupportedPaths, errors, hasMissedSomething }: ListedFolders): void {
    for (const [index, filePath] of paths.entries()) {
      this.entries.push({ path: filePath, size: sizes[index] ?? 0, mtimeMs: mtimesMs[index] ?? 0 });
    }
    for (const filePath of unsupportedPaths) this.unsupportedPaths.push(filePath);
    for (const error of errors) this.errors.push(error);
    this.hasMissedSomething ||= hasMissedSomething;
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
  if (!(await isFolder(basePath))) return [toError('')];
  const cutOff: string[] = [];
  for (const root of roots) {
    for (const folder of withAncestors(root)) {
      if (await isLinkWithoutTarget(path.join(basePath, folder))) cutOff.push(root);
    }
  }
  return cutOff.map(toError);
}

function isFolder(absolutePath: string): Promise<boolean> {
  return stat(absolutePath).then(
    (stats) => stats.isDirectory(),
    () => false,
  );
}

async function isLinkWithoutTarget(absolutePath: string): Promise<boolean> {
  const exists = (call: Promise<unknown>) =>
    call.then(
      () => true,
      () => false,
    );
  return (await exists(lstat(absolutePath))) && !(await exists(stat(absolutePath)));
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
