import type { ClipboardItem as ElectronClipboardItem } from 'electron';
import { isHeadless } from '../browser/running-browser.ts';
import { windowList } from './browser-window.ts';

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

/** A clipboard inside this process. Where there is a desktop, other programs get what is written to it, too. */
class Clipboard {
  #items: ClipboardItem[] = [];

  async read(): Promise<ClipboardItem[]> {
    return this.#items;
  }

  /** Writes all items or none. */
  async write(items: ClipboardItem[]): Promise<void> {
    await Promise.all(items.flatMap((item) => item.types.map((type) => item.getType(type))));
    this.#items = items;
    if (!isHeadless()) await shareWithDesktop(items);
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

/** Only a page can reach the desktop's clipboard, and only the one with the focus. */
async function shareWithDesktop(items: readonly ClipboardItem[]): Promise<void> {
  const contents = await Promise.all(
    items.map(async (item) => {
      const entries = item.types.map(async (type) => {
        const bytes = await (await item.getType(type)).bytes();
        return [type, Buffer.from(bytes).toString('base64')] as const;
      });
      return Object.fromEntries(await Promise.all(entries));
    }),
  );
  await windowList.focused?.webContents.executeJavaScript(
    `navigator.clipboard.write(${JSON.stringify(contents)}.map((item) => new ClipboardItem(
      Object.fromEntries(Object.entries(item).map(([type, data]) =>
        [type, new Blob([Uint8Array.fromBase64(data)], { type })],
      )),
    )))`,
    true,
  );
}

export const clipboard = new Clipboard();
