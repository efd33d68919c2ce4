/** The part of a question that has not been parsed yet. */
export class RemainingText {
  text: string;

  constructor(text: string) {
    this.text = text;
  }

  /** Removes the match of the first pattern that fits, and returns its groups. */
  take(...patterns: readonly RegExp[]): Record<string, string | undefined> | undefined {
    for (const pattern of patterns) {
      const found = pattern.exec(this.text);
      if (!found) continue;
      this.text = this.text.replace(found[0], ' ');
      return found.groups ?? {};
    }
    return undefined;
  }
}
