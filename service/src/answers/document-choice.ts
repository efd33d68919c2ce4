import { findWords, type RatedPassage, ratePassages, type Section } from './ranking.ts';
import { shareOf, type WantedWord } from './wanted-words.ts';

/** With less than that a document only mentions some of the words. */
const LEAST = 0.2;

/** Beside the best, others are about the same if they do so well compared with it. */
const COMPARED = 0.7;

/** The documents that the sections come from, the best first. What a document is about shows in its title. */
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
 * A question turns on its rarest word, but who describes documents mostly does so in some words that none of them has:
 * these count no more than the others.
 */
function weighUnmet(wanted: readonly WantedWord[], rated: readonly RatedPassage[]): WantedWord[] {
  const isMet = wanted.map((_, i) => rated.some(({ met }) => (met[i] ?? 0) > 0));
  const known = wanted.filter((_, i) => isMet[i]);
  const usual = known.reduce((sum, { weight }) => sum + weight, 0) / known.length;
  return wanted.map((word, i) => (isMet[i] ? word : { ...word, weight: usual }));
}
