import { useMemo, useState } from 'react';
import type { Citation } from '#shared/service-api/conversations.ts';
import type { MessagePair } from './message-pairs.ts';

/** For each pair, the citations of the conversation up to its answer. Undefined for a pair without an answer. */
type PairCitations = readonly (readonly Citation[] | undefined)[];

const none: readonly Citation[] = [];

/**
 * Collects the citations for each answer, which may also refer to those of earlier answers. Unchanged pairs keep the
 * same arrays, so that they aren't drawn again.
 */
export function useAccumulatedSearchResults(pairs: readonly MessagePair[]): PairCitations {
  const [accumulate] = useState(createAccumulation);
  return useMemo(() => accumulate(pairs), [accumulate, pairs]);
}

export function createAccumulation() {
  let known: { keys: readonly string[]; lists: PairCitations } = { keys: [], lists: [] };
  return (pairs: readonly MessagePair[]): PairCitations => {
    const keys = pairs.map(searchResultsPairKey);
    const firstChange = keys.findIndex((key, i) => key !== known.keys[i]);
    const lists = known.lists.slice(0, firstChange === -1 ? keys.length : firstChange);
    let accumulated = latestCitations(lists);
    for (const { aiMessage } of pairs.slice(lists.length)) {
      const own = aiMessage?.search_results ?? none;
      if (own.length > 0) accumulated = accumulated.length > 0 ? [...accumulated, ...own] : own;
      lists.push(aiMessage ? accumulated : undefined);
    }
    known = { keys, lists };
    return lists;
  };
}

/** The citations that the next answer may refer to. */
export function latestCitations(lists: PairCitations): readonly Citation[] {
  return lists.findLast((list) => list !== undefined) ?? none;
}

/** A key that changes with the citations of a pair. */
function searchResultsPairKey({ aiMessage }: Pick<MessagePair, 'aiMessage'>): string {
  if (!aiMessage) return 'user-only';
  const { search_results: citations = none } = aiMessage;
  return citations.length === 0 ? 'assistant-empty' : citations.map(citationKey).join('|');
}

function citationKey(citation: Citation): string {
  const regions = citation.highlight_regions ?? [];
  return [
    citation.ref_id,
    citation.chunk_id,
    citation.document_id,
    citation.page_number,
    citation.highlight_strategy,
    (citation.highlight_quotes ?? []).join('\u001F'),
    regions.map(({ x, y, width, height }) => [x, y, width, height].join()).join(';'),
  ]
    .map((part) => part ?? '')
    .join(':');
}
