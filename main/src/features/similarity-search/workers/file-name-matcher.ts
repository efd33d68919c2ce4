import type { FileNameMatch } from '#shared/ipc/namespaces/similarity-search.ts';
import { BestList } from './best-list.ts';
import { NameNormalizer } from './name-normalizer.ts';
import { PatternDistance } from './pattern-distance.ts';

const MIN_QUERY_LENGTH = 2;
/** How much the length of the compared part may differ from the query. */
const MAX_SHORTER = 1;
const MAX_LONGER = 2;

export interface FileNameSearch {
  items: readonly string[];
  searchText: string;
  limit?: number;
  threshold?: number;
}

/** Ranks file names by their best-matching part. */
export class FileNameMatcher {
  searchVariants({ items, searchText, limit = 30, threshold = 0.45 }: FileNameSearch): FileNameMatch[] {
    const name = new NameNormalizer();
    const queryLength = name.normalize(searchText);
    if (queryLength < MIN_QUERY_LENGTH) return [];
    const query = new PatternDistance(name.codes.slice(0, queryLength));
    const best = new BestList<FileNameMatch>(limit);
    const isWanted = (score: number) => score >= threshold && best.hasRoomFor(score);

    let maxDistance = greatestDistance(queryLength, isWanted);
    for (let index = 0; index < items.length && maxDistance >= 0; index++) {
      const text = items[index] as string;
      const length = name.normalize(text);
      const score = scoreCandidate(query, name.codes, length, maxDistance);
      if (!isWanted(score)) continue;
      best.add({ index, method: 'levenshtein', score, text });
      maxDistance = greatestDistance(queryLength, isWanted);
    }
    return best.entries;
  }
}

/** The maximum edit distance for a given score; -1 if even an exact match scores lower. */
function greatestDistance(queryLength: number, isWanted: (score: number) => boolean): number {
  let distance = queryLength;
  while (distance >= 0 && !isWanted(1 - distance / (queryLength + Math.min(distance, MAX_LONGER))))
    distance--;
  return distance;
}

/** Skips the exact comparison if no part can be within `maxDistance`; the score is then 0. */
function scoreCandidate(
  query: PatternDistance,
  name: Uint16Array,
  length: number,
  maxDistance: number,
): number {
  const ends = query.findEnds(name, length, maxDistance);
  if (!ends) return 0;
  const shortest = query.length - MAX_SHORTER;
  const longest = query.length + MAX_LONGER;
  const lastStart = Math.min(ends.last, length) - shortest;
  let score = 0;
  for (let start = Math.max(0, ends.first - longest); start <= lastStart; start++) {
    score = Math.max(score, query.similarityFrom(name, start, shortest, Math.min(longest, length - start)));
  }
  return score;
}
