/** Keeps the first `maxCount` samples in sort order. */
export class FirstSamples<Sample> {
  readonly #maxCount: number;
  readonly #compare: (a: Sample, b: Sample) => number;
  #samples: Sample[] = [];

  constructor(maxCount: number, compare: (a: Sample, b: Sample) => number) {
    this.#maxCount = maxCount;
    this.#compare = compare;
  }

  get samples(): readonly Sample[] {
    return this.#samples;
  }

  add(sample: Sample): void {
    const last = this.#samples[this.#maxCount - 1];
    if (last && this.#compare(sample, last) >= 0) return;
    this.#samples = [...this.#samples, sample].sort(this.#compare).slice(0, this.#maxCount);
  }
}
