export type MatchMethod = 'fuzzy' | 'levenshtein';

export interface PageMatch {
  method: MatchMethod;
  /** 0 to 1. */
  score: number;
  timeMs: number;
  startIndex: number;
  /** One past the last item of the run. */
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

export interface SimilaritySearchMethods {
  searchPage(items: string[], searchText: string, jitter?: number): PageMatch[];
  searchFileNames(items: string[], searchText: string, options?: FileNameSearchOptions): FileNameMatch[];
}

export interface OgMetadata {
  title: string | null;
  description: string | null;
  image: string | null;
  url: string | null;
  publisher: string | null;
}

export interface OgMetadataMethods {
  fetchOgMetadata(url: string): OgMetadata | null;
}
