import { parentPort } from 'node:worker_threads';
import { FileNameMatcher, type FileNameSearch } from './file-name-matcher.ts';
import { type PageSearch, PageTextMatcher } from './page-text-matcher.ts';

export type SimilaritySearch = ({ kind: 'page' } & PageSearch) | ({ kind: 'fileNames' } & FileNameSearch);

parentPort?.on('message', (search: SimilaritySearch) => {
  const matches =
    search.kind === 'fileNames'
      ? new FileNameMatcher().searchVariants(search)
      : new PageTextMatcher().searchVariants(search);
  parentPort?.postMessage(matches);
});
