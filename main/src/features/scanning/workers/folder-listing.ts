import { type Dirent, lstatSync, readdirSync, type Stats } from 'node:fs';
import path from 'node:path';
import { messageOf } from '#shared/errors/describe-error.ts';
import { createExclusionTest } from './exclusion.ts';
import { createGlobTest, type PathTest } from './globs.ts';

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

/** Few enough for the main thread to take them in without a pause that anybody feels. */
const MAX_FILES = 5000;

/** What systems and programs keep for themselves. */
const HIDDEN = /(?:^|[\\/])(?:\.|(?:thumbs\.db|desktop\.ini|icon\r)$)/i;

/** In columns, which cross between threads several times faster than records do. */
export interface FoundFiles {
  paths: string[];
  sizes: Float64Array;
  mtimesMs: Float64Array;
  unsupportedPaths: string[];
  errors: ScanError[];
  hasMissedSomething: boolean;
}

/**
 * Lists the files of folders with synchronous calls, so it belongs into a thread of its own. Links are left
 * out. So is what vanishes while it looks: whether that was deleted or cut off shows only in the end.
 */
export class FolderListing {
  #paths: string[] = [];
  #sizes: number[] = [];
  #mtimesMs: number[] = [];
  #unsupportedPaths: string[] = [];
  #errors: ScanError[] = [];
  #hasMissedSomething = false;

  readonly #basePath: string;
  readonly #extensions: ReadonlySet<string>;
  readonly #isExcluded: PathTest;
  readonly #isIncluded: PathTest;
  readonly #tell: (found: FoundFiles) => void;

  /** `tell` gets what was found whenever it has become much. */
  constructor(
    basePath: string,
    { include, exclude, supportedExtensions }: FileRules,
    tell: (found: FoundFiles) => void,
  ) {
    this.#basePath = basePath;
    this.#tell = tell;
    this.#extensions = new Set(supportedExtensions.map((extension) => extension.toLowerCase()));
    this.#isExcluded = createExclusionTest(exclude);
    this.#isIncluded = include.length > 0 ? createGlobTest(include) : () => true;
  }

  /** What was found and not told yet. */
  take(): FoundFiles {
    const found = {
      paths: this.#paths,
      sizes: Float64Array.from(this.#sizes),
      mtimesMs: Float64Array.from(this.#mtimesMs),
      unsupportedPaths: this.#unsupportedPaths,
      errors: this.#errors,
      hasMissedSomething: this.#hasMissedSomething,
    };
    this.#paths = [];
    this.#sizes = [];
    this.#mtimesMs = [];
    this.#unsupportedPaths = [];
    this.#errors = [];
    return found;
  }

  /** Adds the files that lie directly in the folder, and answers the folders in it. */
  list(folder: string): string[] {
    const folders: string[] = [];
    for (const entry of this.#read(folder)) {
      const { name } = entry;
      const entryPath = folder === '' ? name : folder + path.sep + name;
      // Files that a cloud drive holds are listed like links, but are none.
      const type = entry.isSymbolicLink() ? this.#statOf(entryPath) : entry;
      if (type?.isDirectory()) {
        if (!this.#isExcluded(toGlobPath(entryPath), name)) folders.push(entryPath);
      } else if (type?.isFile() && this.#isWanted(entryPath, name)) {
        if (!this.#isSupported(name)) {
          if (!HIDDEN.test(entryPath)) this.#unsupportedPaths.push(entryPath);
          continue;
        }
        const stat = this.#statOf(entryPath);
        if (!stat) continue;
        this.#paths.push(entryPath);
        this.#sizes.push(stat.size);
        this.#mtimesMs.push(stat.mtimeMs);
        if (this.#paths.length === MAX_FILES) this.#tell(this.take());
      }
    }
    return folders;
  }

  #isWanted(filePath: string, name: string): boolean {
    const globPath = toGlobPath(filePath);
    return !this.#isExcluded(globPath, name) && this.#isIncluded(globPath, name);
  }

  #isSupported(name: string): boolean {
    const dot = name.lastIndexOf('.');
    return dot > 0 && this.#extensions.has(name.slice(dot + 1).toLowerCase());
  }

  #read(folder: string): Dirent[] {
    try {
      return readdirSync(this.#absolute(folder), { withFileTypes: true });
    } catch (error) {
      this.#report(folder, 'directory', error);
      return [];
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
      this.#hasMissedSomething = true;
      return;
    }
    const isForbidden = systemCode === 'EACCES' || systemCode === 'EPERM';
    const permissionCode = kind === 'directory' ? 'FolderPermissionDenied' : 'PermissionDenied';
    this.#errors.push({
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

export const toGlobPath =
  path.sep === '/' ? (text: string) => text : (text: string) => text.replaceAll(path.sep, '/');
