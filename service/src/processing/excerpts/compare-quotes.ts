const numbers = /\d+(?:[.,:/-]\d+)*/g;

/** So many of the words of a quotation have to be read again in a picture, where no two readings are the same. */
const MOST_WORDS = 0.7;

/** Whether a text says what is quoted, however it is spaced and broken into lines. */
export function holdsQuote(text: string, quote: string): boolean {
  const letters = lettersOf(text);
  if (letters.includes(lettersOf(quote))) return true;
  const words = quote.match(/[\p{L}\p{N}]+/gu) ?? [];
  return words.filter((word) => letters.includes(lettersOf(word))).length >= words.length * MOST_WORDS;
}

/** Whether all numbers of a quotation stand in the text, each as a whole. */
export function holdsNumbers(text: string, quote: string): boolean {
  const found = new Set(numbersIn(text));
  return numbersIn(quote).every((number) => found.has(number));
}

function numbersIn(text: string): string[] {
  // A number may go on behind the end of a line.
  return text.normalize('NFKC').match(numbers) ?? [];
}

function lettersOf(text: string): string {
  return text
    .normalize('NFKD')
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]+/gu, '');
}
