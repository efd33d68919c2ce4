import { readFileSync } from 'node:fs';
import type { Size } from 'electron';

const IMAGE_SIGNATURES = { 'image/png': '89504e470d0a1a0a', 'image/jpeg': 'ffd8ff' };

/** Stores the encoded image without decoding or converting it. */
export class NativeImage {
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

  getSize(): Size {
    if (this.#type === 'image/png')
      return { width: this.#data.readUInt32BE(16), height: this.#data.readUInt32BE(20) };
    return jpegSize(this.#data);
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

/** The size is in the first frame header; earlier segments are skipped by their length. */
function jpegSize(data: Buffer): Size {
  for (let at = 2; at + 9 < data.length; at += 2 + data.readUInt16BE(at + 2)) {
    const marker = data.readUInt8(at + 1);
    const isFrame = marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker);
    if (isFrame) return { width: data.readUInt16BE(at + 7), height: data.readUInt16BE(at + 5) };
  }
  return { width: 0, height: 0 };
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
