type Content = string | Blob;

/** What is copied at once, by the names of its forms. */
export class ClipboardItem {
  readonly #forms: Record<string, Content>;

  constructor(forms: Record<string, Content>) {
    this.#forms = forms;
  }

  get types(): string[] {
    return Object.keys(this.#forms);
  }

  async getType(type: string): Promise<Blob> {
    const content = this.#forms[type];
    if (content === undefined) throw new Error(`The clipboard holds no ${type}`);
    return typeof content === 'string' ? new Blob([content], { type }) : content;
  }
}

/** The application's own clipboard: what it writes, it and its tests read. */
export class Clipboard {
  #items: ClipboardItem[] = [];

  async write(items: ClipboardItem[]): Promise<void> {
    this.#items = items;
  }

  writeText(text: string): Promise<void> {
    return this.write([new ClipboardItem({ 'text/plain': text })]);
  }

  async read(): Promise<ClipboardItem[]> {
    return this.#items;
  }

  async readText(): Promise<string> {
    const item = this.#items.find(({ types }) => types.includes('text/plain'));
    return item ? (await item.getType('text/plain')).text() : '';
  }

  async has(type: string): Promise<boolean> {
    return this.#items.some(({ types }) => types.includes(type));
  }

  clear(): void {
    this.#items = [];
  }
}

export const clipboard = new Clipboard();
