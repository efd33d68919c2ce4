import type { ClipboardItem as ElectronClipboardItem } from 'electron';

type Contents = ConstructorParameters<typeof ElectronClipboardItem>[0];

/** One item in several formats by media type. Bookmarks are not supported. */
export class ClipboardItem {
  readonly types: string[];
  readonly #contents: Contents;

  constructor(contents: Contents) {
    this.types = Object.keys(contents);
    if (this.types.length === 0) throw new TypeError('ClipboardItem needs at least one type');
    this.#contents = contents;
  }

  async getType(type: string): Promise<Blob> {
    if (!this.types.includes(type)) throw new Error(`The type '${type}' was not found`);
    const content = await this.#contents[type];
    if (typeof content !== 'string' && !(content instanceof Blob))
      throw new TypeError(`The content of type '${type}' must be a string or a Blob`);
    return new Blob([content], { type });
  }
}

/** A clipboard inside this process, for the application and its tests. */
class Clipboard {
  #items: ClipboardItem[] = [];

  async read(): Promise<ClipboardItem[]> {
    return this.#items;
  }

  /** Writes all items or none. */
  async write(items: ClipboardItem[]): Promise<void> {
    await Promise.all(items.flatMap((item) => item.types.map((type) => item.getType(type))));
    this.#items = items;
  }

  async readText(): Promise<string> {
    const item = this.#items.find(({ types }) => types.includes('text/plain'));
    const text = await item?.getType('text/plain');
    return text?.text() ?? '';
  }

  writeText(text: string): Promise<void> {
    return this.write([new ClipboardItem({ 'text/plain': text })]);
  }

  async has(type: string): Promise<boolean> {
    return this.#items.some(({ types }) => types.includes(type));
  }

  clear(): void {
    this.#items = [];
  }
}

export const clipboard = new Clipboard();
