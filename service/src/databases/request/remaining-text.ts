/** A text from which one thing after the other is taken that has been understood. */
export class RemainingText {
  text: string;

  constructor(text: string) {
    this.text = text;
  }

  /** Takes out what the first fitting pattern finds, and answers with its groups. */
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
