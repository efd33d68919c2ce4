import { isStopWord } from './stop-words.ts';
import { isHangul, wordsIn } from './terms.ts';

/** What follows a noun without a blank. */
const particles = /(까지|부터|으로|에서|[은는이가을를의에와과도만로랑])$/;

/** What makes a verb of a noun. */
const auxiliary = /(?<=..)[하할한해했합되될된돼됐받]\p{L}*$/u;

const verbEndings = /.(면|는데|[어아해][서도]|는|은|[어아야지까나해요져워])$/;

export interface QuestionWord {
  text: string;
  isVerb: boolean;
  /** From 0 to 1: how much it tells about what is asked for. */
  strength: number;
}

/** Nobody asks for more at once; what is longer was pasted. */
const MAX_WORDS = 40;

/** The words that what is looked for should contain. */
export function questionWords(question: string): QuestionWord[] {
  const words = wordsIn(question)
    .filter((word) => !isStopWord(word))
    .map((word): QuestionWord => {
      if (!isHangul(word)) return { text: word, isVerb: false, strength: 1 };
      const text = nounIn(word);
      const isVerb = text === word && verbEndings.test(word);
      // Verbs are put in more ways than nouns, and one syllable is part of too many words.
      return { text, isVerb, strength: isVerb || word.length === 1 ? 0.5 : 1 };
    });
  return [...new Map(words.map((word) => [word.text, word])).values()].slice(0, MAX_WORDS);
}

/** "환불할" asks for "환불", "휴가는" for "휴가". */
function nounIn(word: string): string {
  const noun = word.replace(auxiliary, '').replace(particles, '');
  return noun.length >= 2 ? noun : word;
}
