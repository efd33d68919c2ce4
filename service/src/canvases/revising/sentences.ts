const segmenter = new Intl.Segmenter('ko', { granularity: 'sentence' });

/** "1.", "가.", "Dr.": what looks like the end of a sentence but begins one. */
const opening = /^\P{L}*[\p{L}\p{N}]{0,3}[.)]\s*$/u;

export interface Sentence {
  text: string;
  /** Where it begins in the whole text. */
  start: number;
}

/** With the white space after them; a line break ends one, too. */
export function sentencesIn(text: string): Sentence[] {
  const sentences: Sentence[] = [];
  let isOpen = false;
  for (const { segment, index } of segmenter.segment(text)) {
    const last = sentences.at(-1);
    if (last && isOpen) last.text += segment;
    else sentences.push({ text: segment, start: index });
    isOpen = opening.test(sentences.at(-1)?.text ?? '') && !segment.includes('\n');
  }
  return sentences.filter((sentence) => sentence.text.trim());
}
