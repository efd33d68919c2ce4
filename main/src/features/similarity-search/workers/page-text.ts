/** A range of consecutive text items. */
export interface Run {
  startIndex: number;
  /** Exclusive. */
  endIndex: number;
}

/** The text of a page in reading order, reduced to letters and digits. */
export class PageText {
  readonly text: string;
  /** Start of each item, plus the end of the last one. */
  readonly #offsets: readonly number[];

  constructor(items: readonly string[]) {
    const texts = items.map(normalize);
    const offsets = [0];
    for (const text of texts) offsets.push((offsets.at(-1) as number) + text.length);
    this.text = texts.join('');
    this.#offsets = offsets;
  }

  /** All runs whose length is within these limits. */
  runsOf(minLength: number, maxLength: number): Run[] {
    const runs: Run[] = [];
    for (let startIndex = 0; startIndex < this.#offsets.length - 1; startIndex++) {
      for (let endIndex = startIndex + 1; endIndex < this.#offsets.length; endIndex++) {
        const length = this.offsetOf(endIndex) - this.offsetOf(startIndex);
        if (length > maxLength) break;
        if (length >= minLength) runs.push({ startIndex, endIndex });
      }
    }
    return runs;
  }

  offsetOf(index: number): number {
    return this.#offsets[index] as number;
  }

  textOf({ startIndex, endIndex }: Run): string {
    return this.text.slice(this.offsetOf(startIndex), this.offsetOf(endIndex));
  }
}

export function normalize(text: string): string {
  return text
    .normalize('NFKC')
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]/gu, '');
}
