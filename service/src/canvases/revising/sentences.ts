import { sentencePartsOf } from '../../processing/sentence-parts.ts';

export interface Sentence {
  text: string;
  /** Where it begins in the whole text. */
  start: number;
}

/** Splits a text into sentences, each with the white space after it. */
export function sentencesIn(text: string): Sentence[] {
  const sentences: Sentence[] = [];
  for (const { isContinued, ...part } of sentencePartsOf(text)) {
    const last = sentences.at(-1);
    if (last && isContinued) last.text += part.text;
    else sentences.push(part);
  }
  return sentences.filter((sentence) => sentence.text.trim());
}
