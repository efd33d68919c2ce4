import { similaritySearch } from '#shared/ipc/namespaces/similarity-search.ts';
import type { Feature } from '../../core/feature.ts';
import { bindIpcHandlers } from '../../core/ipc/bind-handlers.ts';
import { SimilaritySearches } from './similarity-searches.ts';

/** Fuzzy search in texts and file names. */
export function createSimilaritySearch() {
  const searches = new SimilaritySearches();
  const handlers = bindIpcHandlers(similaritySearch, {
    searchPage: (_event, items, searchText, jitter) =>
      searches.runSearchInWorker({ items, searchText, jitter }),
    searchFileNames: (_event, items, searchText, options) =>
      searches.runFileNameSearchInWorker({ items, searchText, ...options }),
  });
  return { services: {}, handlers: [handlers] } satisfies Feature;
}
