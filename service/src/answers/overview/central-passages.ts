import { termsIn } from '../language/terms.ts';
import type { Section } from '../ranking.ts';
import type { FiledPassage } from '../sections.ts';

/** A passage and how well it stands for its document. */
export interface CentralPassage {
  section: Section;
  passage: FiledPassage;
  terms: ReadonlySet<string>;
  /** From 0 to 1. */
  worth: number;
}

/** Shorter ones say nothing by themselves. */
const MIN_LETTERS = 12;
/** So many are compared with each other. */
const MAX_COMPARED = 200;
const REPETITION = 0.7;

/**
 * The passages of a document that share most words with the rest of it, best first. People mostly ask for figures, so
 * passages with some come before others, and so does the first, which often says what it is all about.
 */
export function ratePassagesOf(sections: readonly Section[]): CentralPassage[] {
  const all = sections.flatMap((section) =>
    section.passages.flatMap((passage) =>
      passage.isHeading || passage.text.length < MIN_LETTERS
        ? []
        : { section, passage, terms: new Set(termsIn(passage.text)) },
    ),
  );
  const counts = new Map<string, number>();
  for (const { terms } of all) for (const term of terms) counts.set(term, (counts.get(term) ?? 0) + 1);
  const sharing = all.map(({ terms }) => {
    const shared = [...terms].map((term) => {
      const count = counts.get(term) ?? 1;
      return (count - 1) * Math.log(1 + all.length / count);
    });
    return shared.reduce((sum, value) => sum + value, 0) / Math.log(2 + terms.size);
  });
  const most = sharing.reduce((a, b) => Math.max(a, b), 0) || 1;
  const rated = all.map((one, i) => {
    const figures = /\d/.test(one.passage.text) ? 1 : 2 / 3;
    const length = Math.min(1, 0.4 + one.passage.text.length / 160);
    const place = i === 0 ? 1 : 0.77;
    return { ...one, worth: figures * length * place * (0.5 + (0.5 * (sharing[i] ?? 0)) / most) };
  });
  return rated.sort((a, b) => b.worth - a.worth).slice(0, MAX_COMPARED);
}

/** The best passages that do not repeat each other, in the order of the document. */
export function choosePassagesOf(sections: readonly Section[], count: number): CentralPassage[] {
  const left = ratePassagesOf(sections);
  const chosen: CentralPassage[] = [];
  const most = left[0]?.worth ?? 1;
  while (chosen.length < count && left.length > 0) {
    const scores = left.map(
      ({ worth, terms }) =>
        worth / most - REPETITION * Math.max(0, ...chosen.map((other) => likeness(terms, other.terms))),
    );
    const [best] = left.splice(scores.indexOf(Math.max(...scores)), 1);
    if (best) chosen.push(best);
  }
  const order = ({ section, passage }: CentralPassage) =>
    sections.indexOf(section) * 1e6 + section.passages.indexOf(passage);
  return chosen.sort((a, b) => order(a) - order(b));
}

/** From 0 to 1: how many of their words two texts share. */
export function likeness(a: ReadonlySet<string>, b: ReadonlySet<string>): number {
  const shared = [...a].filter((term) => b.has(term)).length;
  return shared / Math.sqrt(a.size * b.size || 1);
}
