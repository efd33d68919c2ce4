import { useEffect, useMemo, useState } from 'react';
import type { FileTreeNode } from '#renderer/features/project/documents.ts';
import { areaLog } from '#shared/log/area-log.ts';
import { findByName, findFolder, findSimilar } from './find-files.ts';

const log = areaLog('FILE_SEARCH');

/** Similar names are sought only once the typing pauses: that is work for the whole machine. */
const TYPING_PAUSE_MS = 200;

export interface FileSearch {
  nodes: readonly FileTreeNode[];
  text: string;
  /** Where to look; everywhere by default. */
  folder?: string;
  /** Also names that only come near the text. */
  isSimilarEnabled?: boolean;
}

interface Result {
  sought: string;
  found: readonly FileTreeNode[] | null;
  isComplete: boolean;
}

interface FoundFiles {
  /** All of the folder while nothing is sought; null before there is anything to show. */
  found: readonly FileTreeNode[] | null;
  /** They answer an earlier text: in a large folder the search takes longer than the next letter. */
  isOutdated: boolean;
  /** More may follow. */
  isSearching: boolean;
}

const nothing: Result = { sought: '', found: null, isComplete: true };

export function useFoundFiles({ nodes, text, folder, isSimilarEnabled = false }: FileSearch): FoundFiles {
  const scope = useMemo(() => (folder === undefined ? nodes : findFolder(nodes, folder)), [nodes, folder]);
  const sought = text.trim();
  const [result, setResult] = useState(nothing);

  useEffect(() => {
    if (sought === '') {
      setResult(nothing);
      return;
    }
    const search = new AbortController();
    const { signal } = search;
    const find = async () => {
      const named = await findByName(scope, sought, signal);
      setResult({ sought, found: named, isComplete: !isSimilarEnabled });
      if (!isSimilarEnabled) return;
      await pause(TYPING_PAUSE_MS);
      signal.throwIfAborted();
      const similar = await findSimilar(scope, sought, signal);
      setResult({ sought, found: [...new Set([...named, ...similar])], isComplete: true });
    };
    find().catch((error) => {
      if (!signal.aborted) log.error('검색 실패', error);
    });
    return () => search.abort();
  }, [scope, sought, isSimilarEnabled]);

  if (sought === '') {
    return { found: folder === undefined ? null : scope, isOutdated: false, isSearching: false };
  }
  const isOutdated = result.sought !== sought;
  return { found: result.found, isOutdated, isSearching: isOutdated || !result.isComplete };
}

function pause(milliseconds: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, milliseconds));
}
