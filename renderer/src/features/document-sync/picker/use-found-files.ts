import { useEffect, useMemo, useState } from 'react';
import type { FileTreeNode } from '#renderer/features/page-values/documents.ts';
import { findByName, findFolder, findSimilar } from './find-files.ts';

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

/** What the search finds, or all of the folder while nothing is sought. Null before there is anything to show. */
export function useFoundFiles({ nodes, text, folder, isSimilarEnabled = false }: FileSearch) {
  const scope = useMemo(() => (folder === undefined ? nodes : findFolder(nodes, folder)), [nodes, folder]);
  const sought = text.trim();
  const [found, setFound] = useState<readonly FileTreeNode[] | null>(null);

  useEffect(() => {
    if (sought === '') {
      setFound(null);
      return;
    }
    const search = new AbortController();
    const { signal } = search;
    const find = async () => {
      const named = await findByName(scope, sought, signal);
      setFound(named);
      if (!isSimilarEnabled) return;
      await pause(TYPING_PAUSE_MS);
      signal.throwIfAborted();
      const similar = await findSimilar(scope, sought, signal);
      setFound([...new Set([...named, ...similar])]);
    };
    find().catch((error) => {
      if (!signal.aborted) console.error('[FILE_SEARCH] 검색 실패', error);
    });
    return () => search.abort();
  }, [scope, sought, isSimilarEnabled]);

  if (sought !== '') return found;
  return folder === undefined ? null : scope;
}

function pause(milliseconds: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, milliseconds));
}
