import { useEffect, useState } from 'react';

/** Of a folder: how many documents are in it, once that is known. */
export type DocumentCount = number | 'pending' | 'failed';

/** Each count reads a whole folder from the disk. */
const AT_ONCE = 2;

export function useDocumentCounts(paths: readonly string[]) {
  const [counts, setCounts] = useState<ReadonlyMap<string, number | 'failed'>>(new Map());
  const [attempt, setAttempt] = useState(0);

  // biome-ignore lint/correctness/useExhaustiveDependencies: begins when the folders change or are tried again.
  useEffect(() => {
    let isWanted = true;
    const waiting = paths.filter((path) => typeof counts.get(path) !== 'number');
    setCounts(new Map([...counts].filter(([path]) => !waiting.includes(path))));
    const countOneByOne = async () => {
      for (let path = waiting.shift(); path !== undefined && isWanted; path = waiting.shift()) {
        const counted = path;
        const result = await window.torvan.project.countSupportedDocuments(counted);
        if (isWanted) setCounts((known) => new Map(known).set(counted, result.ok ? result.data : 'failed'));
      }
    };
    for (let runs = 0; runs < AT_ONCE; runs += 1) void countOneByOne();
    return () => {
      isWanted = false;
    };
  }, [JSON.stringify(paths), attempt]);

  return {
    countOf: (path: string): DocumentCount => counts.get(path) ?? 'pending',
    retry: () => setAttempt(attempt + 1),
  };
}
