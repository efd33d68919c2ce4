import { findWords, type RatedPassage, ratePassages, type Section } from './ranking.ts';
import { shareOf, type WantedWord } from './wanted-words.ts';

/** The least score of a document. */
const LEAST = 0.2;

/** The least score of further documents, relative to the best. */
const COMPARED = 0.7;

/** Ranks the documents of the sections. Matches in the title count as much as those in the text. */
export function chooseDocuments(sought: readonly WantedWord[], sections: readonly Section[]): number[] {
  const rated = ratePassages([], sought, sections);
  const wanted = weighUnmet(sought, rated);
  const scores = new Map<number, number>();
  for (const { section, met } of rated) {
    const id = section.documentId as number;
    const score = (shareOf(wanted, met) + shareOf(wanted, findWords(wanted, section.title))) / 2;
    scores.set(id, Math.max(score, scores.get(id) ?? 0));
  }
  const ranked = [...scores].sort(([, a], [, b]) => b - a);
  const [, best = 0] = ranked[0] ?? [];
  return ranked.flatMap(([id, score]) => (score >= Math.max(LEAST, COMPARED * best) ? id : []));
}

/**
 * In questions, unknown words have the highest weight. But descriptions of documents often contain words that no document
 * has, so here these get the average weight.
 */
function weighUnmet(wanted: readonly WantedWord[], rated: readonly RatedPassage[]): WantedWord[] {
  const isMet = wanted.map((_, i) => rated.some(({ met }) => (met[i] ?? 0) > 0));
  const known = wanted.filter((_, i) => isMet[i]);
  const usual = known.reduce((sum, { weight }) => sum + weight, 0) / known.length;
  return wanted.map((word, i) => (isMet[i] ? word : { ...word, weight: usual }));
}
