import { useEffect, useState } from 'react';
import type { FileProblem } from '#shared/ipc/namespaces/doc-sync.ts';

/** What is wrong with a file that the service could not read, where that can be told. */
export function useFileProblem(filePath: string, hasFailed: boolean): FileProblem | null {
  const [problem, setProblem] = useState<FileProblem | null>(null);
  useEffect(() => {
    setProblem(null);
    if (!hasFailed) return;
    let isCurrent = true;
    void window.torvan.docSync.findFileProblem(filePath).then((result) => {
      if (isCurrent && result.ok) setProblem(result.data);
    });
    return () => {
      isCurrent = false;
    };
  }, [filePath, hasFailed]);
  return problem;
}
