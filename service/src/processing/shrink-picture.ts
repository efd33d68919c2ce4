import { readFile } from 'node:fs/promises';
import { createCanvas, loadImage } from '@napi-rs/canvas';

/** Models that see shrink what is larger, after it has cost time and memory on the way. */
const LONGEST_SIDE = 1600;
const QUALITY = 85;

export interface PictureFile {
  path: string;
  mediaType: string;
}

export interface Picture {
  mediaType: string;
  data: Uint8Array;
}

/** A picture as it is, or a smaller one where no more would be seen. */
export async function shrinkPicture({ path, mediaType }: PictureFile): Promise<Picture> {
  const data = await readFile(path);
  const image = await loadImage(data);
  const scale = LONGEST_SIDE / Math.max(image.width, image.height);
  if (scale >= 1) return { mediaType, data };
  const canvas = createCanvas(Math.ceil(image.width * scale), Math.ceil(image.height * scale));
  const context = canvas.getContext('2d');
  // What is transparent would turn black.
  context.fillStyle = 'white';
  context.fillRect(0, 0, canvas.width, canvas.height);
  context.drawImage(image, 0, 0, canvas.width, canvas.height);
  return { mediaType: 'image/jpeg', data: await canvas.encode('jpeg', QUALITY) };
}
