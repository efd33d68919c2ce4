import type { Data } from 'electron';
import { NativeImage } from './native-image.ts';

/** The application's own clipboard: what it writes, it and its tests read. */
export class Clipboard {
  #content: { text?: string; html?: string; image?: NativeImage } = {};

  write({ text, html, image }: Data): void {
    this.#content = { text, html, image: image as unknown as NativeImage | undefined };
  }

  writeText(text: string): void {
    this.#content = { text };
  }

  writeHTML(html: string): void {
    this.#content = { html };
  }

  writeImage(image: NativeImage): void {
    this.#content = { image };
  }

  readText(): string {
    return this.#content.text ?? '';
  }

  readHTML(): string {
    return this.#content.html ?? '';
  }

  readImage(): NativeImage {
    return this.#content.image ?? new NativeImage(Buffer.alloc(0));
  }

  clear(): void {
    this.#content = {};
  }
}

export const clipboard = new Clipboard();
