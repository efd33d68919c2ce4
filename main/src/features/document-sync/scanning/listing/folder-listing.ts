import { type Dirent, lstatSync, readdirSync, type Stats, statSync } from 'node:fs';
import path from 'node:path';
import { messageOf } from '#shared/errors/describe-error.ts';
import { isInCloudOnly } from '../is-in-cloud-only.ts';
import { createExclusionTest } from './exclusion.ts';
import {
  type FolderContent,
  joinPath,
  STAMPS_PER_FILE,
  UNREADABLE_CONTENT,
  UNSETTLED,
} from './folder-content.ts';
import { createGlobTest, type PathTest } from './globs.ts';
import type { KnownFolder } from './known-folders.ts';

export interface FileRules {
  /** Globs for paths relative to the folder. Without any, every file is wanted. */
  include: readonly string[];
  exclude: readonly string[];
  /** Without their dot. */
  supportedExtensions: readonly string[];
}

/** Something that could not be read, so that it may hold files which the scan doesn't know of. */
export interface ScanError {
  /** Relative to the scanned folder; that folder itself by its absolute path. */
  path: string;
  code: string;
  message: string;
  kind?: 'file' | 'directory';
  /** The operating system's own code. */
  systemCode?: string;
}

/** What systems and programs keep for themselves. */
const HIDDEN = /(?:^|[\\/])(?:\.|(?:thumbs\.db|desktop\.ini|icon\r)$)/i;

/** A folder that has just changed may change again within the precision of its time. */
const SETTLING_MS = 2000;
/** Reading the clock for every file would slow the scan down. */
const FILES_PER_PROGRESS = 32;

/**
 * Reads folders with synchronous calls, so it belongs into a thread of its own. Links are left out. So is what
 * vanishes while it looks: whether that was deleted or cut off shows only in the end.
 */
export class FolderListing {
  errors: ScanError[] = [];
  hasMissedSomething = false;

  readonly #basePath: string;
  readonly #extensions: ReadonlySet<string>;
  readonly #isExcluded: PathTest;
  readonly #isIncluded: PathTest;
  readonly #onProgress: () => void;
  #fileCount = 0;

  /** `onProgress` is called regularly, also within a large folder. */
  constructor(
    basePath: string,
    { include, exclude, supportedExtensions }: FileRules,
    onProgress: () => void,
  ) {
    this.#basePath = basePath;
    this.#onProgress = onProgress;
    this.#extensions = new Set(supportedExtensions.map((extension) => extension.toLowerCase()));
    this.#isExcluded = createExclusionTest(exclude);
    this.#isIncluded = include.length > 0 ? createGlobTest(include) : () => true;
  }

  #progress(): void {
    if (++this.#fileCount % FILES_PER_PROGRESS === 0) this.#onProgress();
  }

  read(folder: string): FolderContent {
    const folders: string[] = [];
    const files: string[] = [];
    const unsupported: string[] = [];
    const stamps: number[] = [];
    const errorCount = this.errors.length;
    // Taken first, so that changes during the listing are noticed next time.
    const listedMtimeMs = this.#settledTimeOf(folder);
    const entries = this.#entriesOf(folder);
    if (!entries) return UNREADABLE_CONTENT;
    for (const entry of entries) {
      this.#progress();
      const { name } = entry;
      const entryPath = joinPath(folder, name);
      // Files that a cloud drive holds are listed like links, but are none.
      const type = entry.isSymbolicLink() ? this.#statOf(entryPath) : entry;
      if (type?.isDirectory()) {
        if (!this.#isExcluded(toGlobPath(entryPath), name)) folders.push(name);
      } else if (type?.isFile() && this.#isWanted(entryPath, name)) {
        if (!this.#isSupported(name)) {
          if (!HIDDEN.test(entryPath)) unsupported.push(name);
          continue;
        }
        const stat = this.#statOf(entryPath);
        if (!stat) continue;
        files.push(name);
        stamps.push(stat.size, stat.mtimeMs, changeTimeOf(stat));
      }
    }
    const isComplete = this.errors.length === errorCount;
    return {
      listedMtimeMs: isComplete ? listedMtimeMs : UNSETTLED,
      names: [...folders, ...files, ...unsupported].join('/'),
      folderCount: folders.length,
      fileCount: files.length,
      stamps: Float64Array.from(stamps),
    };
  }

  /** Compares times and sizes only, which is far cheaper than listing the folder and applying the rules. */
  isUnchanged(folder: string, listedMtimeMs: number, { filePaths, stamps }: KnownFolder): boolean {
    try {
      if (statSync(this.#absolute(folder)).mtimeMs !== listedMtimeMs) return false;
      for (const [index, filePath] of filePaths.entries()) {
        this.#progress();
        const stat = lstatSync(filePath);
        const at = STAMPS_PER_FILE * index;
        const isSame =
          stat.size === stamps[at] &&
          stat.mtimeMs === stamps[at + 1] &&
          changeTimeOf(stat) === stamps[at + 2];
        if (!isSame) return false;
      }
      return true;
    } catch {
      return false;
    }
  }

  /** Drives that don't update the times of folders, such as memory sticks, also have no fractions of a millisecond. */
  #settledTimeOf(folder: string): number {
    try {
      const { mtimeMs } = statSync(this.#absolute(folder));
      const isReliable = !Number.isInteger(mtimeMs) && Date.now() - mtimeMs > SETTLING_MS;
      return isReliable ? mtimeMs : UNSETTLED;
    } catch {
      return UNSETTLED;
    }
  }

  #isWanted(filePath: string, name: string): boolean {
    const globPath = toGlobPath(filePath);
    return !this.#isExcluded(globPath, name) && this.#isIncluded(globPath, name);
  }

  #isSupported(name: string): boolean {
    const dot = name.lastIndexOf('.');
    return dot > 0 && this.#extensions.has(name.slice(dot + 1).toLowerCase());
  }

  #entriesOf(folder: string): Dirent[] | undefined {
    try {
      return readdirSync(this.#absolute(folder), { withFileTypes: true });
    } catch (error) {
      this.#report(folder, 'directory', error);
      return undefined;
    }
  }

  #statOf(entryPath: string): Stats | undefined {
    try {
      return lstatSync(this.#absolute(entryPath));
    } catch (error) {
      this.#report(entryPath, 'file', error);
      return undefined;
    }
  }

  #report(entryPath: string, kind: 'file' | 'directory', error: unknown): void {
    const systemCode = (error as NodeJS.ErrnoException).code;
    if (systemCode === 'ENOENT' || systemCode === 'ENOTDIR') {
      this.hasMissedSomething = true;
      return;
    }
    const isForbidden = systemCode === 'EACCES' || systemCode === 'EPERM';
    const permissionCode = kind === 'directory' ? 'FolderPermissionDenied' : 'PermissionDenied';
    this.errors.push({
      path: entryPath || this.#basePath,
      code: isForbidden ? permissionCode : 'StatFailed',
      message: messageOf(error),
      kind,
      ...(systemCode && { systemCode }),
    });
  }

  #absolute(entryPath: string): string {
    return entryPath === '' ? this.#basePath : this.#basePath + path.sep + entryPath;
  }
}

/** 0 while a file lies in the cloud only: it was changed by leaving the disk, and reading it would bring it back. */
function changeTimeOf(stat: Stats): number {
  return isInCloudOnly(stat) ? 0 : stat.ctimeMs;
}

export const toGlobPath =
  path.sep === '/' ? (text: string) => text : (text: string) => text.replaceAll(path.sep, '/');
