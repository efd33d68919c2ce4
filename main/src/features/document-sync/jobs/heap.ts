/** A binary min-heap. */
export class Heap<Item> {
  readonly #isBefore: (a: Item, b: Item) => boolean;
  readonly #items: Item[] = [];

  constructor(isBefore: (a: Item, b: Item) => boolean) {
    this.#isBefore = isBefore;
  }

  push(item: Item): void {
    let position = this.#items.length;
    while (position > 0) {
      const parent = (position - 1) >> 1;
      const parentItem = this.#items[parent] as Item;
      if (!this.#isBefore(item, parentItem)) break;
      this.#items[position] = parentItem;
      position = parent;
    }
    this.#items[position] = item;
  }

  pop(): Item | undefined {
    const first = this.#items[0];
    const last = this.#items.pop();
    if (last !== undefined && this.#items.length > 0) this.#sink(last);
    return first;
  }

  clear(): void {
    this.#items.length = 0;
  }

  /** Finds the place for an item from the top on. */
  #sink(item: Item): void {
    const { length } = this.#items;
    let position = 0;
    for (let child = 1; child < length; child = 2 * position + 1) {
      const sibling = child + 1;
      if (sibling < length && this.#isBefore(this.#items[sibling] as Item, this.#items[child] as Item))
        child = sibling;
      if (!this.#isBefore(this.#items[child] as Item, item)) break;
      this.#items[position] = this.#items[child] as Item;
      position = child;
    }
    this.#items[position] = item;
  }
}
