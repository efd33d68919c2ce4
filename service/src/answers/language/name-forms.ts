import { questionWords } from './question-words.ts';
import { isHangul, termsOf } from './terms.ts';

/** For each word that says something, the forms by which names of files and folders may hold it. */
export function nameForms(text: string): string[][] {
  return questionWords(text).flatMap(({ text: word, stem }) => {
    // A folder for "2026년" is mostly called "2026".
    const number = /^\p{N}+/u.exec(word) ?? [];
    const forms = [word, stem, ...number, ...(isHangul(word) ? [] : termsOf(word))];
    // One syllable is part of too many names.
    const telling = [...new Set(forms)].filter((form) => !isHangul(form) || form.length > 1);
    return telling.length > 0 ? [telling] : [];
  });
}
