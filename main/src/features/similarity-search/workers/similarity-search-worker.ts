import { parentPort } from 'node:worker_threads';
import type { SimilaritySearch } from '../similarity-searches.ts';
import { FileNameMatcher } from './file-name-matcher.ts';
import { PageTextMatcher } from './page-text-matcher.ts';

parentPort?.on('message', (search: SimilaritySearch) => {
  const matches =
    search.kind === 'fileNames'
      ? new FileNameMatcher().searchVariants(search)
      : new PageTextMatcher().searchVariants(search);
  parentPort?.postMessage(matches);
});
