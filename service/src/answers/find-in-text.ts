import { splitParagraph } from '../processing/paragraphs.ts';
import { choosePassages, SURE } from './choice.ts';
import { ratePassages, type Section } from './ranking.ts';
import type { FiledPassage } from './sections.ts';
import { findWantedWords, vocabularyOf } from './wanted-words.ts';

/** Part of a text that is not in the index of documents, such as a web page. */
export interface Paragraph {
  text: string;
  isHeading: boolean;
}

/** Finds the passages of a text that answer a question. Words that are rare in this text count more. */
export function findInText(question: string, paragraphs: readonly Paragraph[]): string[] {
  const all = toPassages(paragraphs);
  const vocabulary = vocabularyOf(all.map(({ text }) => text));
  const section: Section = { id: 0, documentId: undefined, title: '', passages: all };
  for (const inOtherLanguage of [false, true]) {
    const wanted = findWantedWords(question, vocabulary, inOtherLanguage);
    const { passages, told } = choosePassages(question, wanted, ratePassages([question], wanted, [section]));
    if (told >= SURE) return passages.map(({ passage }) => passage.text);
  }
  return [];
}

function toPassages(paragraphs: readonly Paragraph[]): FiledPassage[] {
  const place = { kind: 'page_text' } as const;
  let under = '';
  return paragraphs.flatMap(({ text, isHeading }) => {
    const pieces = isHeading ? [text] : splitParagraph(text).map((piece) => piece.text);
    const passages = pieces.map((piece) => ({ text: piece, pageNumber: 1, place, isHeading, under }));
    if (isHeading) under = text;
    return passages;
  });
}
