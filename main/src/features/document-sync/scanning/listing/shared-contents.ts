import { type FolderContent, STAMPS_PER_FILE } from './folder-content.ts';

/** The known folders in shared memory, so that a scan of an unchanged folder copies nothing. */
export interface SharedContents {
  /** Unique within the process. */
  id: number;
  /** For each folder the fields below. */
  headers: Float64Array<SharedArrayBuffer>;
  stamps: Float64Array<SharedArrayBuffer>;
  /** In UTF-16, since names on Windows may not be valid Unicode. */
  names: Uint8Array<SharedArrayBuffer>;
}

const [MTIME, NAMES_START, NAMES_END, FOLDERS, FILES, STAMPS_START, FIRST_SUBFOLDER, FIELDS] = [
  0, 1, 2, 3, 4, 5, 6, 7,
] as const;
const BYTES_PER_LETTER = 2;

interface SharedFolder extends FolderContent {
  /** The index of its first subfolder; the others follow. */
  firstSubfolder: number;
}

let lastId = 0;

/** Expects the `rootCount` roots first, then the subfolders of each folder in turn. */
export function shareContents(contents: readonly FolderContent[], rootCount: number): SharedContents {
  const sum = (of: (content: FolderContent) => number) =>
    contents.reduce((total, content) => total + of(content), 0);
  const headers = new Float64Array(shared(contents.length * FIELDS * Float64Array.BYTES_PER_ELEMENT));
  const stamps = new Float64Array(
    shared(sum((content) => content.stamps.length) * Float64Array.BYTES_PER_ELEMENT),
  );
  const names = Buffer.from(shared(sum((content) => content.names.length) * BYTES_PER_LETTER));
  let namesEnd = 0;
  let stampsEnd = 0;
  let nextSubfolder = rootCount;
  for (const [index, content] of contents.entries()) {
    const namesStart = namesEnd;
    namesEnd += names.write(content.names, namesStart, 'utf16le');
    stamps.set(content.stamps, stampsEnd);
    const { listedMtimeMs, folderCount, fileCount } = content;
    headers.set(
      [listedMtimeMs, namesStart, namesEnd, folderCount, fileCount, stampsEnd, nextSubfolder],
      index * FIELDS,
    );
    stampsEnd += content.stamps.length;
    nextSubfolder += folderCount;
  }
  return {
    id: ++lastId,
    headers,
    stamps,
    names: new Uint8Array(names.buffer as unknown as SharedArrayBuffer),
  };
}

export function readContent({ headers, stamps, names }: SharedContents, index: number): SharedFolder {
  const field = (name: number) => headers[index * FIELDS + name] as number;
  const stampsStart = field(STAMPS_START);
  const bytes = Buffer.from(names.buffer, field(NAMES_START), field(NAMES_END) - field(NAMES_START));
  return {
    listedMtimeMs: field(MTIME),
    names: bytes.toString('utf16le'),
    folderCount: field(FOLDERS),
    fileCount: field(FILES),
    stamps: stamps.subarray(stampsStart, stampsStart + field(FILES) * STAMPS_PER_FILE),
    firstSubfolder: field(FIRST_SUBFOLDER),
  };
}

export function listedMtimeMsOf({ headers }: SharedContents, index: number): number {
  return headers[index * FIELDS + MTIME] as number;
}

/** Stores the time of a folder whose content is the same as before. */
export function settle({ headers }: SharedContents, index: number, listedMtimeMs: number): void {
  headers[index * FIELDS + MTIME] = listedMtimeMs;
}

function shared(bytes: number): SharedArrayBuffer {
  return new SharedArrayBuffer(bytes);
}
