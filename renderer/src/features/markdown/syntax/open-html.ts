/** The beginning and end of HTML that goes on over empty lines. */
const longBlocks: readonly [begin: RegExp, end: RegExp][] = [
  [/^ {0,3}<(?:script|pre|style|textarea)(?=[\s>]|$)/i, /<\/(?:script|pre|style|textarea)>/i],
  [/^ {0,3}<!--/, /-->/],
  [/^ {0,3}<\?/, /\?>/],
  [/^ {0,3}<!\[CDATA\[/, /\]\]>/],
  [/^ {0,3}<![a-z]/i, />/],
];

const voidElements = new Set('area br col embed hr img input link meta source track wbr'.split(' '));
const codeSpan = /`[^`]*`/g;
const tag = /<(\/?)([a-z][a-z0-9]*)(?:\s[^<>]*)?(\/?)>/gi;

/** Reads a text line by line and knows whether its raw HTML concerns what follows. */
export class OpenHtml {
  readonly #elements: ReadonlySet<string>;
  #blockEnd: RegExp | undefined;
  #openElements = 0;
  #isInBlock = false;

  /** Only these elements count; other tags shape nothing. */
  constructor(elements: ReadonlySet<string>) {
    this.#elements = elements;
  }

  /** The line belongs to HTML, in which markdown has no meaning. */
  get isInBlock(): boolean {
    return this.#isInBlock;
  }

  /** What follows an empty line may still belong to an element or a comment that began before. */
  get isOpen(): boolean {
    return this.#blockEnd !== undefined || this.#openElements > 0;
  }

  read(line: string): void {
    if (!this.#blockEnd) {
      if (line === '') this.#isInBlock = false;
      if (!line.includes('<')) return;
      this.#isInBlock ||= /^ {0,3}<[a-z/!?]/i.test(line);
      this.#blockEnd = longBlocks.find(([begin]) => begin.test(line))?.[1];
      if (!this.#blockEnd) this.#countElements(line);
    }
    if (this.#blockEnd?.test(line)) this.#blockEnd = undefined;
  }

  #countElements(line: string): void {
    for (const [, slash, name = '', end] of line.replace(codeSpan, '').matchAll(tag)) {
      const element = name.toLowerCase();
      if (end || voidElements.has(element) || !this.#elements.has(element)) continue;
      this.#openElements = Math.max(0, this.#openElements + (slash ? -1 : 1));
    }
  }
}
