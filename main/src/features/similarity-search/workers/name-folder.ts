const UNKNOWN = 255;
/** One character may stand for a whole phrase of Arabic; none stands for more than this. */
const MAX_CODES_PER_CHARACTER = 18;

/**
 * Turns file names into what is compared: letters and digits only, without accents and case, Hangul as
 * its single letters. It learns what becomes of each character once, which makes long lists quick.
 */
export class NameFolder {
  /** The character codes of the last folded text, and beyond them what is left of longer ones. */
  codes = new Uint16Array(4096);
  readonly #counts = new Uint8Array(0x10000).fill(UNKNOWN);
  readonly #starts = new Uint32Array(0x10000);
  readonly #learned: number[] = [];

  /** Puts the folded text into `codes` and answers its length. */
  fold(text: string): number {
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
    const codes = codesOf(foldText(String.fromCharCode(code)));
    this.#starts[code] = this.#learned.length;
    this.#counts[code] = codes.length;
    this.#learned.push(...codes);
  }
}

function foldText(text: string): string {
  return text
    .normalize('NFKD')
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]/gu, '');
}

function codesOf(text: string): number[] {
  return Array.from({ length: text.length }, (_, index) => text.charCodeAt(index));
}
