import { useEffect, useState } from 'react';

export interface TextFile {
  /** Null until it is read. */
  content: string | null;
  hasError: boolean;
}

const unread: TextFile = { content: null, hasError: false };

/** The text of a file in the project's folder, read on this machine. */
export function useTextFile(filePath: string): TextFile {
  const [file, setFile] = useState(unread);

  useEffect(() => {
    let isWanted = true;
    setFile(unread);
    window.torvan.docSync.readTextFile(filePath).then(
      (result) => {
        if (isWanted) setFile(result.ok ? { content: result.data, hasError: false } : failed);
      },
      () => isWanted && setFile(failed),
    );
    return () => {
      isWanted = false;
    };
  }, [filePath]);

  return file;
}

const failed: TextFile = { content: null, hasError: true };
