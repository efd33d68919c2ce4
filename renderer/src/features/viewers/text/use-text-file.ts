import { useEffect, useState } from 'react';

export interface TextFile {
  /** Null until it is read. */
  content: string | null;
  hasError: boolean;
}

const unread: TextFile = { content: null, hasError: false };
const failed: TextFile = { content: null, hasError: true };

/** Drives come back, and editors put a file away for a moment while they save it. */
const TRY_AGAIN_MS = 3000;

/** The text of a file in the project's folder, read on this machine. */
export function useTextFile(filePath: string): TextFile {
  const [file, setFile] = useState(unread);

  useEffect(() => {
    let isWanted = true;
    let nextTry: ReturnType<typeof setTimeout>;
    const read = async () => {
      const result = await window.torvan.docSync.readTextFile(filePath).catch(() => undefined);
      if (!isWanted) return;
      setFile(result?.ok ? { content: result.data, hasError: false } : failed);
      if (!result?.ok) nextTry = setTimeout(read, TRY_AGAIN_MS);
    };
    setFile(unread);
    void read();
    return () => {
      isWanted = false;
      clearTimeout(nextTry);
    };
  }, [filePath]);

  return file;
}
