import type { Matches, Searchable } from '../find/find-bar.tsx';

/** Names of the marks in the style sheet. All viewers of the page share them. */
const FOUND = 'found';
const CURRENT = 'found-current';
/** How many matches are marked around the current one. There can be millions. */
const MARKED = 500;
const PLACE_IN_PANE = 1 / 3;
const BLOCKS = 'p, li, h1, h2, h3, h4, h5, h6, td, th, dt, dd, pre, blockquote, figcaption, summary, div';

interface Piece {
  node: Text;
  /** Where it begins in the whole text. */
  start: number;
}

/**
 * Searches the text in a scrolling element or in a frame within it, and marks the matches without changing the DOM.
 */
export class TextSearch implements Searchable {
  readonly #scroller: HTMLElement;
  readonly #text: HTMLElement;
  readonly #window: Window & typeof globalThis;
  readonly #onMatches: (matches: Matches) => void;
  #pieces: Piece[] = [];
  #places: number[] = [];
  #length = 0;
  #current = 0;
  #marked: AbstractRange[] = [];

  constructor(scroller: HTMLElement, onMatches: (matches: Matches) => void, text = scroller) {
    this.#scroller = scroller;
    this.#text = text;
    this.#window = text.ownerDocument.defaultView ?? window;
    this.#onMatches = onMatches;
  }

  find(query: string, direction?: 'next' | 'previous'): void {
    const total = this.#places.length;
    if (direction && total > 0)
      this.#current = (this.#current + (direction === 'next' ? 1 : -1) + total) % total;
    else this.#search(query);
    this.#mark();
    this.#reveal();
    const isFound = this.#places.length > 0;
    this.#onMatches({ current: isFound ? this.#current + 1 : 0, total: this.#places.length });
  }

  #search(query: string): void {
    const { pieces, text } = readText(this.#text);
    const wanted = query.toLowerCase();
    this.#pieces = pieces;
    this.#length = wanted.length;
    this.#places = [];
    this.#current = 0;
    if (wanted === '') return;
    for (let at = text.indexOf(wanted); at !== -1; at = text.indexOf(wanted, at + wanted.length))
      this.#places.push(at);
  }

  #mark(): void {
    for (const name of [FOUND, CURRENT])
      for (const range of this.#marked) this.#highlight(name).delete(range);
    const first = Math.max(0, this.#current - MARKED);
    this.#marked = this.#places.slice(first, this.#current + MARKED).map((place) => this.#rangeAt(place));
    for (const range of this.#marked) this.#highlight(FOUND).add(range);
    const current = this.#marked[this.#current - first];
    if (current) this.#highlight(CURRENT).add(current);
  }

  #reveal(): void {
    const found = this.#places[this.#current];
    if (found === undefined) return;
    const range = this.#rangeAt(found);
    const view = this.#scroller.getBoundingClientRect();
    const frameTop = this.#window.frameElement?.getBoundingClientRect().top ?? 0;
    const place = range.getBoundingClientRect();
    const [top, bottom] = [frameTop + place.top, frameTop + place.bottom];
    if (top >= view.top && bottom <= view.bottom) return;
    this.#scroller.scrollTop += top - view.top - view.height * PLACE_IN_PANE;
  }

  #rangeAt(place: number): Range {
    const range = this.#text.ownerDocument.createRange();
    range.setStart(...this.#positionOf(place));
    const [node, offset] = this.#positionOf(place + this.#length - 1);
    range.setEnd(node, offset + 1);
    return range;
  }

  #highlight(name: string): Highlight {
    const { highlights } = this.#window.CSS;
    const known = highlights.get(name);
    if (known) return known;
    const made = new this.#window.Highlight();
    if (name === CURRENT) made.priority = 1;
    highlights.set(name, made);
    return made;
  }

  #positionOf(place: number): [node: Text, offset: number] {
    let [low, high] = [0, this.#pieces.length - 1];
    while (low < high) {
      const middle = Math.ceil((low + high) / 2);
      if ((this.#pieces[middle] as Piece).start <= place) low = middle;
      else high = middle - 1;
    }
    const { node, start } = this.#pieces[low] as Piece;
    return [node, place - start];
  }
}

/** In lower case. Nothing is found across two paragraphs. */
function readText(root: HTMLElement): { pieces: Piece[]; text: string } {
  const pieces: Piece[] = [];
  const texts: string[] = [];
  let length = 0;
  let block: Element | null | undefined;
  const walker = root.ownerDocument.createTreeWalker(root, NodeFilter.SHOW_TEXT);
  while (walker.nextNode()) {
    const node = walker.currentNode as Text;
    const ownBlock = node.parentElement?.closest(BLOCKS);
    if (ownBlock !== block) {
      texts.push('\n');
      length += 1;
      block = ownBlock;
    }
    const lower = node.data.toLowerCase();
    pieces.push({ node, start: length });
    // A few letters become longer in lower case, which would shift all later offsets.
    texts.push(lower.length === node.data.length ? lower : node.data);
    length += node.data.length;
  }
  return { pieces, text: texts.join('') };
}
