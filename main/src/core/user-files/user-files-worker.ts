import {
  accessSync,
  type BigIntStats,
  closeSync,
  constants,
  type Dirent,
  fstatSync,
  lstatSync,
  opendirSync,
  readdirSync,
  readFileSync,
  readSync,
  realpathSync,
  statfsSync,
  statSync,
} from 'node:fs';
import { parentPort } from 'node:worker_threads';
import { messageOf } from '#shared/errors/describe-error.ts';
import { openWithoutWaiting } from './open-without-waiting.ts';

export type FileKind = 'file' | 'folder' | 'link' | 'other';

export interface FileStatus {
  kind: FileKind;
  size: number;
  /** With fractions, like `fs.Stats`. */
  mtimeMs: number;
  ctimeMs: number;
  /** When the file was created, if the file system stores that. */
  birthtimeMs: number;
  /** 64 bits on Windows, more than a number can hold. */
  inode: bigint;
  volumeId: bigint;
}

export interface FilePart {
  bytes: Uint8Array<ArrayBuffer>;
  /** Read after the content. */
  status: FileStatus;
}

export type FileQuestion = [call: keyof FileCalls, ...args: unknown[]];

export interface FileAnswer {
  result?: unknown;
  error?: Pick<NodeJS.ErrnoException, 'message' | 'code' | 'syscall' | 'path'>;
}

export type FileCalls = typeof calls;

const NANOSECONDS_PER_SECOND = 1_000_000_000n;

const calls = {
  stat: (path: string) => describe(statSync(path, { bigint: true })),
  lstat: (path: string) => describe(lstatSync(path, { bigint: true })),
  realpath: (path: string) => realpathSync.native(path),
  checkReadable: (path: string) => accessSync(path, constants.R_OK),

  /** Fails if the folder can't be listed. Reads one entry only, since folders may be large. */
  checkListable(path: string): void {
    const folder = opendirSync(path);
    try {
      folder.readSync();
    } finally {
      folder.closeSync();
    }
  },

  /** In bytes, for this user. */
  freeSpace(path: string): number {
    const { bavail, bsize } = statfsSync(path);
    return bavail * bsize;
  },

  readFolder: (path: string) =>
    readdirSync(path, { withFileTypes: true }).map((entry) => ({ name: entry.name, kind: kindOf(entry) })),

  readFile: (path: string) => withFile(path, (descriptor) => new Uint8Array(readFileSync(descriptor))),

  /** Returns fewer bytes at the end of the file. */
  readPart: (path: string, position: number, length: number): FilePart =>
    withFile(path, (descriptor) => {
      const bytes = new Uint8Array(length);
      const bytesRead = readSync(descriptor, bytes, 0, length, position);
      return {
        bytes: bytes.subarray(0, bytesRead),
        status: describe(fstatSync(descriptor, { bigint: true })),
      };
    }),
};

function withFile<Result>(path: string, work: (descriptor: number) => Result): Result {
  const descriptor = openWithoutWaiting(path);
  try {
    if (!fstatSync(descriptor).isFile()) {
      throw Object.assign(new Error(`Not a file: ${path}`), { code: 'EINVAL', path });
    }
    return work(descriptor);
  } finally {
    closeSync(descriptor);
  }
}

function describe(stats: BigIntStats): FileStatus {
  return {
    kind: kindOf(stats),
    size: Number(stats.size),
    mtimeMs: toMs(stats.mtimeNs),
    ctimeMs: toMs(stats.ctimeNs),
    birthtimeMs: toMs(stats.birthtimeNs),
    inode: stats.ino,
    volumeId: stats.dev,
  };
}

/** Splits the value, because a number can't hold all its digits. */
function toMs(nanoseconds: bigint): number {
  const seconds = Number(nanoseconds / NANOSECONDS_PER_SECOND);
  return seconds * 1000 + Number(nanoseconds % NANOSECONDS_PER_SECOND) / 1e6;
}

function kindOf(entry: Dirent | BigIntStats): FileKind {
  if (entry.isFile()) return 'file';
  if (entry.isDirectory()) return 'folder';
  return entry.isSymbolicLink() ? 'link' : 'other';
}

parentPort?.on('message', ([call, ...args]: FileQuestion) => {
  const answered = answer(call, args);
  parentPort?.postMessage(answered, contentsIn(answered.result));
});

/** What is handed over and not copied: this thread would soon hold many contents that nobody needs. */
function contentsIn(result: unknown): ArrayBuffer[] {
  const content = result instanceof Uint8Array ? result : Object(result).bytes;
  return content instanceof Uint8Array ? [content.buffer as ArrayBuffer] : [];
}

function answer(call: keyof FileCalls, args: readonly unknown[]): FileAnswer {
  try {
    return { result: (calls[call] as (...args: readonly unknown[]) => unknown)(...args) };
  } catch (error) {
    const { code, syscall, path } = error as NodeJS.ErrnoException;
    return { error: { message: messageOf(error), code, syscall, path } };
  }
}
