import { answerTest } from './language/answer-kinds.ts';
import { termsIn } from './language/terms.ts';
import type { FiledPassage } from './sections.ts';

/** A word of the question, with the other words that mean the same. */
export interface WantedWord {
  /** The rarer a word is among all documents, the more it counts. */
  weight: number;
  forms: { terms: string[]; strength: number }[];
}

export interface Section {
  id: number;
  documentId: number;
  /** What the document is called, and how it begins. */
  title: string;
  passages: FiledPassage[];
}

export interface RatedPassage {
  section: Section;
  passage: FiledPassage;
  /** How well each wanted word is met, from 0 to 1, in the order of the words. */
  met: number[];
  /** False when the question asks for a date, say, and there is none. */
  couldAnswer: boolean;
}

/** What a passage begins with is what it is about; then come its other words, its heading and its document. */
const BEGINNING = 20;
const IN_TEXT = 0.9;
const IN_TITLE = 0.6;

export function ratePassages(
  question: string,
  wanted: readonly WantedWord[],
  sections: readonly Section[],
): RatedPassage[] {
  const couldAnswer = answerTest(question);
  return sections.flatMap((section) => {
    const title = new Set(termsIn(section.title));
    return section.passages.map((passage) => {
      const { text, under } = passage;
      const places = [
        { terms: new Set(termsIn(text.slice(0, BEGINNING))), worth: 1 },
        { terms: new Set(termsIn(`${under} ${text}`)), worth: IN_TEXT },
        { terms: title, worth: IN_TITLE },
      ];
      const met = wanted.map(({ forms }) =>
        Math.max(...places.map(({ terms, worth }) => worth * howWellMet(forms, terms))),
      );
      return { section, passage, met, couldAnswer: couldAnswer(text) };
    });
  });
}

function howWellMet(forms: WantedWord['forms'], found: ReadonlySet<string>): number {
  const shares = forms.map(
    ({ terms, strength }) => (strength * terms.filter((term) => found.has(term)).length) / terms.length,
  );
  return Math.max(...shares);
}
