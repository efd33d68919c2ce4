import { useEffect, useState } from 'react';

export interface TextFile {
  /** Null until it is read. */
  content: string | null;
  hasError: boolean;
}

const unread: TextFile = { content: null, hasError: false };
const failed: TextFile = { content: null, hasError: true };

/**
 * Drives come back, and editors put a file away for a moment while they save it. Each further wait is twice as long:
 * the log has a line for every try that fails.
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
