const UNKNOWN = 255;
/** Maximum length of one character after normalisation; some Arabic characters expand to whole phrases. */
const MAX_CODES_PER_CHARACTER = 18;

/**
 * Normalises file names for comparison: letters and digits only, without accents and case, Hangul decomposed.
 * Caches the result for each character, which speeds up long lists.
 */
export class NameNormalizer {
  /** Character codes of the last text. The rest of the array may contain older data. */
  codes = new Uint16Array(4096);
  readonly #counts = new Uint8Array(0x10000).fill(UNKNOWN);
  readonly #starts = new Uint32Array(0x10000);
  readonly #learned: number[] = [];

  /** Writes the normalised text to `codes`; answers its length. */
  normalize(text: string): number {
    if (this.codes.length < text.length * MAX_CODES_PER_CHARACTER) {
      this.codes = new Uint16Array(text.length * MAX_CODES_PER_CHARACTER);
    }
    const codes = this.codes;
    const counts = this.#counts;
    const starts = this.#starts;
    const learned = this.#learned;
    let length = 0;
    for (let i = 0; i < text.length; i++) {
      const code = text.charCodeAt(i);
      if (counts[code] === UNKNOWN) this.#learn(code);
      let next = starts[code] as number;
      for (let count = counts[code] as number; count > 0; count--)
        codes[length++] = learned[next++] as number;
    }
    return length;
  }

  #learn(code: number): void {
    const codes = codesOf(normalizedCodes(String.fromCharCode(code)));
    this.#starts[code] = this.#learned.length;
    this.#counts[code] = codes.length;
    this.#learned.push(...codes);
  }
}

function normalizedCodes(text: string): string {
  return text
    .normalize('NFKD')
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]/gu, '');
}

function codesOf(text: string): number[] {
  return Array.from({ length: text.length }, (_, index) => text.charCodeAt(index));
}
