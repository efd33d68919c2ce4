import { BestList } from './best-list.ts';
import type { PageText, Run } from './page-text.ts';

const GRAM_LENGTH = 3;
const MAX_RESULTS = 20;

/**
 * Finds the runs that share the most trigrams with a passage, best first. A fast pre-selection for long
 * pages; the caller compares the candidates exactly.
 */
export function findFuzzyRuns(passage: string, runs: readonly Run[], page: PageText): Run[] {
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
