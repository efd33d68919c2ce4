const MOST_KEPT = 100_000;

/**
 * Queries, such as for the cursor position, that a terminal answers as if the answer was typed. They are removed,
 * because a new page would answer them again.
 */
const QUERIES =
  // biome-ignore lint/suspicious/noControlCharactersInRegex: Terminals are controlled by them.
  /\x1b\[[?>=]?[\d;]*(?:[cn]|\$p)|\x1b\[>\d*q|\x1b\](?:4;\d+|1\d);\?(?:\x07|\x1b\\)|\x1bP[+$]q.*?\x1b\\/g;

/** The latest output of a terminal, for a page that takes the terminal over. */
export class Scrollback {
  #text = '';

  add(text: string): void {
    this.#text += text;
    // Cutting copies the whole text, so it waits until there is twice as much.
    if (this.#text.length > 2 * MOST_KEPT) this.#cut();
  }

  get text(): string {
    return this.#text.replace(QUERIES, '');
  }

  /** Cuts at the beginning of a line: a cut elsewhere could split an escape sequence. */
  #cut(): void {
    const latest = this.#text.slice(-MOST_KEPT);
    this.#text = latest.slice(latest.indexOf('\n') + 1);
  }
}
