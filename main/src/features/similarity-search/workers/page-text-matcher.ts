import { distance } from 'fastest-levenshtein';
import type { PageMatch } from '#shared/ipc/namespaces/similarity-search.ts';
import { BestList } from './best-list.ts';
import { normalize, PageText, type Run } from './page-text.ts';

const GRAM_LENGTH = 3;
const MAX_RESULTS = 20;

export interface PageSearch {
  items: readonly string[];
  searchText: string;
  /** How much the length of a run may differ from the passage, in characters. */
  jitter?: number;
}

const noMatch: PageMatch = { method: 'fuzzy', score: 0, timeMs: 0, startIndex: -1, endIndex: -1, text: '' };

/** Finds the part of a page that matches a passage best. */
export class PageTextMatcher {
  searchVariants({ items, searchText, jitter = 10 }: PageSearch): [PageMatch] {
    const passage = normalize(searchText);
    const page = new PageText(items);
    const length = Math.min(passage.length, page.text.length);
    if (length === 0) return [noMatch];

    const runs = findRuns(page, length, jitter);
    const windows = buildQueryWindows(passage, length);
    const match =
      bestOf(
        windows.map((window) =>
          findMostSimilar(window, page, 'fuzzy', () => findFuzzyRuns(window, runs, page)),
        ),
      ) ?? bestOf(windows.map((window) => findMostSimilar(window, page, 'levenshtein', () => runs)));
    return [match ?? noMatch];
  }
}

function findRuns(page: PageText, length: number, jitter: number): Run[] {
  const runs = page.runsOf(Math.max(1, length - jitter), length + jitter);
  if (runs.length > 0) return runs;
  const wider = computeJitter(length, jitter);
  return page.runsOf(Math.max(1, length - wider), length + wider);
}

function computeJitter(length: number, jitter: number): number {
  const share = clamp(Math.round(length * 0.15), 10, 120);
  return clamp(Math.round(Math.max(share, jitter) * 2), 10, 240);
}

/** If the passage is longer than the page, its beginning, middle and end are searched. */
function buildQueryWindows(passage: string, length: number): string[] {
  const rest = passage.length - length;
  const starts = [0, Math.floor(rest / 2), rest];
  return [...new Set(starts.map((start) => passage.slice(start, start + length)))];
}

function findMostSimilar(
  window: string,
  page: PageText,
  method: PageMatch['method'],
  findRuns: () => readonly Run[],
): PageMatch | undefined {
  const startedAt = performance.now();
  const matches = findRuns().map((run) => {
    const text = page.textOf(run);
    return { method, score: similarity(window, text), timeMs: 0, ...run, text };
  });
  const match = bestOf(matches);
  return match && { ...match, timeMs: performance.now() - startedAt };
}

/** The first match with the highest score. */
function bestOf(matches: readonly (PageMatch | undefined)[]): PageMatch | undefined {
  return matches.reduce(
    (best, match) => (match && match.score > (best?.score ?? -1) ? match : best),
    undefined,
  );
}

function similarity(a: string, b: string): number {
  return 1 - distance(a, b) / Math.max(a.length, b.length, 1);
}

function clamp(value: number, min: number, max: number): number {
  return Math.min(Math.max(value, min), max);
}

/**
 * Finds the runs that share the most trigrams with a passage, best first. A fast pre-selection for long
 * pages; the caller compares the candidates exactly.
 */
function findFuzzyRuns(passage: string, runs: readonly Run[], page: PageText): Run[] {
  const grams = new Set(Array.from({ length: passage.length }, (_, index) => gramAt(passage, index)));
  /** Prefix sums of matching trigrams. */
  const found = new Uint32Array(page.text.length + 1);
  for (let place = 0; place < page.text.length; place++) {
    const isShared = place + GRAM_LENGTH <= page.text.length && grams.has(gramAt(page.text, place));
    found[place + 1] = (found[place] as number) + (isShared ? 1 : 0);
  }

  const best = new BestList<{ run: Run; score: number }>(MAX_RESULTS);
  for (const run of runs) {
    const start = page.offsetOf(run.startIndex);
    const end = page.offsetOf(run.endIndex);
    const lastGram = Math.max(start, end - GRAM_LENGTH + 1);
    const shared = (found[lastGram] as number) - (found[start] as number);
    if (shared > 0) best.add({ run, score: shared / Math.max(end - start, passage.length) });
  }
  return best.entries.map(({ run }) => run);
}

function gramAt(text: string, place: number): string {
  return text.slice(place, place + GRAM_LENGTH);
}
