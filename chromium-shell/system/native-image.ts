import { readFileSync } from 'node:fs';

const IMAGE_SIGNATURES = { 'image/png': '89504e470d0a1a0a', 'image/jpeg': 'ffd8ff' };

/** Keeps an image as it came: nothing here decodes or converts it. */
class NativeImage {
  readonly #data: Buffer;
  readonly #type: string | undefined;

  constructor(data: Buffer) {
    const start = data.toString('hex', 0, 8);
    this.#type = Object.entries(IMAGE_SIGNATURES).find(([, signature]) => start.startsWith(signature))?.[0];
    this.#data = this.#type ? data : Buffer.alloc(0);
  }

  isEmpty(): boolean {
    return this.#type === undefined;
  }

  toPNG(): Buffer {
    return this.#data;
  }

  toDataURL(): string {
    return this.#type
      ? `data:${this.#type};base64,${this.#data.toString('base64')}`
      : 'data:image/png;base64,';
  }
}

export const nativeImage = {
  createEmpty: () => new NativeImage(Buffer.alloc(0)),
  createFromBuffer: (buffer: Buffer) => new NativeImage(buffer),
  createFromDataURL: (url: string) => new NativeImage(Buffer.from(url.split(',')[1] ?? '', 'base64')),
  createFromPath: (path: string) => new NativeImage(readImage(path)),
};

function readImage(path: string): Buffer {
  try {
    return readFileSync(path);
  } catch {
    return Buffer.alloc(0);
  }
}
