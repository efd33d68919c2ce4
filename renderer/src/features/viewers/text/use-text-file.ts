import { useEffect, useState } from 'react';

export interface TextFile {
  /** Null until it is read. */
  content: string | null;
  hasError: boolean;
}

const unread: TextFile = { content: null, hasError: false };
const failed: TextFile = { content: null, hasError: true };

/**
 * A drive may come back, and editors remove a file for a moment while they save it. Each wait is twice as long as the
 * last one, since every failed attempt writes a line to the log.
 */
const FIRST_WAIT_MS = 3000;

/** The text of a file in the project's folder, read on this machine. */
export function useTextFile(filePath: string): TextFile {
  const [file, setFile] = useState(unread);

  useEffect(() => {
    let isWanted = true;
    let nextTry: ReturnType<typeof setTimeout>;
    const read = async (waitMs: number) => {
      const result = await window.torvan.docSync.readTextFile(filePath).catch(() => undefined);
      if (!isWanted) return;
      setFile(result?.ok ? { content: result.data, hasError: false } : failed);
      if (!result?.ok) nextTry = setTimeout(read, waitMs, 2 * waitMs);
    };
    setFile(unread);
    void read(FIRST_WAIT_MS);
    return () => {
      isWanted = false;
      clearTimeout(nextTry);
    };
  }, [filePath]);

  return file;
}
