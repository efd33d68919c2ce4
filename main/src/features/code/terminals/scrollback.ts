const MOST_KEPT = 100_000;

/** Queries that a terminal answers as if typed, such as for the cursor position. Replayed, they would be answered again. */
const QUESTIONS =
  // biome-ignore lint/suspicious/noControlCharactersInRegex: Terminals are steered by them.
  /\x1b\[[?>=]?[\d;]*(?:[cn]|\$p)|\x1b\[>\d*q|\x1b\](?:4;\d+|1\d);\?(?:\x07|\x1b\\)|\x1bP[+$]q.*?\x1b\\/g;

/** The latest output of a terminal, for a page that was not there when it came. */
export class Scrollback {
  #text = '';

  add(text: string): void {
    this.#text += text;
    // Cutting at every small piece would copy everything each time.
    if (this.#text.length > 2 * MOST_KEPT) this.#cut();
  }

  get text(): string {
    return this.#text.replace(QUESTIONS, '');
  }

  /** At the beginning of a line: a cut in the middle could split an escape sequence. */
  #cut(): void {
    const latest = this.#text.slice(-MOST_KEPT);
    this.#text = latest.slice(latest.indexOf('\n') + 1);
  }
}
