import type { FileNameSearchOptions } from '#shared/ipc/api/search.ts';
import { bindIpcHandlers, type IpcHandlerSet } from '#shared/ipc/contract.ts';
import { ipcContractRegistry } from '#shared/ipc/registry.ts';
import type { MainIpcHandlers } from '../../core/ipc/handler-registry.ts';
import type { SimilaritySearches } from './similarity-searches.ts';

export function createSimilaritySearchHandlers(searches: SimilaritySearches): IpcHandlerSet {
  const handlers: MainIpcHandlers<'similaritySearch'> = {
    searchPage: (items, searchText, jitter) =>
      searches.runSearchInWorker({ items, searchText, jitter: numberOf(jitter) }),
    searchFileNames: (items, searchText, options) => {
      const { limit, threshold } = (options ?? {}) as FileNameSearchOptions;
      const search = { items, searchText, limit: numberOf(limit), threshold: numberOf(threshold) };
      return searches.runFileNameSearchInWorker(search);
    },
  };
  return bindIpcHandlers(ipcContractRegistry.similaritySearch, handlers);
}

/** Where a page leaves an argument out, the message event stands in its place, and no thread can take that. */
function numberOf(value: unknown): number | undefined {
  return typeof value === 'number' ? value : undefined;
}
