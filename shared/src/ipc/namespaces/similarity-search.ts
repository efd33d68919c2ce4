import { defineIpcContract, ipcMethod } from '../contract.ts';

type MatchMethod = 'fuzzy' | 'levenshtein';

export interface PageMatch {
  method: MatchMethod;
  /** 0 to 1. */
  score: number;
  timeMs: number;
  startIndex: number;
  /** Exclusive. */
  endIndex: number;
  text: string;
}

export interface FileNameMatch {
  index: number;
  method: MatchMethod;
  score: number;
  text: string;
}

export interface FileNameSearchOptions {
  limit?: number;
  threshold?: number;
}

export const similaritySearch = defineIpcContract('similaritySearch', {
  searchPage: ipcMethod<(items: string[], searchText: string, jitter?: number) => PageMatch[]>(),
  searchFileNames:
    ipcMethod<(items: string[], searchText: string, options?: FileNameSearchOptions) => FileNameMatch[]>(),
});
