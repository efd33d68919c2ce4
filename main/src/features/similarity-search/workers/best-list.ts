/** Keeps the entries with the highest scores, best first. Equal scores keep their order. */
export class BestList<Entry extends { score: number }> {
  readonly entries: Entry[] = [];
  readonly #limit: number;

  constructor(limit: number) {
    this.#limit = limit;
  }

  hasRoomFor(score: number): boolean {
    const worst = this.entries.at(-1);
    return this.entries.length < this.#limit || (worst !== undefined && score > worst.score);
  }

  add(entry: Entry): void {
    if (!this.hasRoomFor(entry.score)) return;
    const position = this.entries.findLastIndex(({ score }) => score >= entry.score) + 1;
    this.entries.splice(position, 0, entry);
    if (this.entries.length > this.#limit) this.entries.pop();
  }
}
