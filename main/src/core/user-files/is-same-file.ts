/** How a scan has found a file. */
export interface FileStamp {
  readonly size: number;
  readonly mtimeMs: number;
  /** When the system last noted a change of the file; 0 or nothing where that is not known. */
  readonly ctimeMs?: number;
}

/**
 * Whether a file is still the one that it was. Size and time of an unpacked or copied file are those of its original,
 * so that only the system's own note tells it from the file that it has replaced.
 */
export function isSameFile(before: FileStamp, now: FileStamp): boolean {
  return before.size === now.size && before.mtimeMs === now.mtimeMs && !isReplaced(before, now);
}

function isReplaced({ ctimeMs: before }: FileStamp, { ctimeMs: now }: FileStamp): boolean {
  return !!before && !!now && before !== now;
}
