const WORD_BITS = 32;

/**
 * Edit distance between one pattern and many texts with Myers' bit-parallel algorithm: each column of the
 * distance table is stored as bits for +1 and -1 steps.
 */
export class PatternDistance {
  readonly length: number;
  /** Maps a character to its row in `#places`. Row 0 is for characters that the pattern does not contain. */
  readonly #rows = new Uint16Array(0x10000);
  /** For each row, a bit mask of the positions of the character in the pattern. */
  readonly #places: Int32Array;
  readonly #words: number;
  #steps = new Int8Array(1024);

  constructor(pattern: Uint16Array) {
    this.length = pattern.length;
    this.#words = Math.ceil(pattern.length / WORD_BITS);
    this.#places = new Int32Array((new Set(pattern).size + 1) * this.#words);
    let rows = 0;
    pattern.forEach((code, place) => {
      this.#rows[code] ||= ++rows;
      const word = (this.#rows[code] as number) * this.#words + Math.floor(place / WORD_BITS);
      this.#places[word] = (this.#places[word] as number) | (1 << (place % WORD_BITS));
    });
  }

  /** The first and last end position of substrings within this distance of the pattern. */
  findEnds(
    text: Uint16Array,
    length: number,
    maxDistance: number,
  ): { first: number; last: number } | undefined {
    const steps = this.#compare(text, 0, length, 0);
    let distance = this.length;
    let first = 0;
    let last = 0;
    for (let i = 0; i < length; i++) {
      distance += steps[i] as number;
      if (distance > maxDistance) continue;
      last = i + 1;
      first ||= last;
    }
    return last > 0 ? { first, last } : undefined;
  }

  /** The best similarity of a substring that starts at `start` and whose length is within these limits. */
  similarityFrom(text: Uint16Array, start: number, minLength: number, maxLength: number): number {
    const steps = this.#compare(text, start, start + maxLength, 1);
    let distance = this.length;
    let highest = 0;
    for (let length = 1; length <= maxLength; length++) {
      distance += steps[start + length - 1] as number;
      if (length < minLength) continue;
      const similarity = 1 - distance / Math.max(this.length, length);
      if (similarity > highest) highest = similarity;
    }
    return highest;
  }

  /**
   * Calls back with the change of the distance for each character. `topStep` is the cost of skipping a
   * character before the pattern: 0 if the match may start anywhere.
   */
  #compare(text: Uint16Array, start: number, end: number, topStep: 0 | 1): Int8Array {
    if (this.#steps.length < end) this.#steps = new Int8Array(end * 2);
    const steps = this.#steps.fill(topStep, start, end);
    const rows = this.#rows;
    const places = this.#places;
    const words = this.#words;
    for (let word = 0; word < words; word++) {
      const lastBit = 1 << (Math.min(this.length - word * WORD_BITS, WORD_BITS) - 1);
      let growing = -1;
      let shrinking = 0;
      for (let i = start; i < end; i++) {
        const step = steps[i] as number;
        const stepDown = step < 0 ? 1 : 0;
        const stepUp = step > 0 ? 1 : 0;
        const matches = places[(rows[text[i] as number] as number) * words + word] as number;
        const vertical = matches | shrinking;
        const matchesOrStep = matches | stepDown;
        const horizontal = (((matchesOrStep & growing) + growing) ^ growing) | matchesOrStep;
        const up = shrinking | ~(horizontal | growing);
        const down = growing & horizontal;
        steps[i] = up & lastBit ? 1 : down & lastBit ? -1 : 0;
        const upShifted = (up << 1) | stepUp;
        growing = (down << 1) | stepDown | ~(vertical | upShifted);
        shrinking = upShifted & vertical;
      }
    }
    return steps;
  }
}
