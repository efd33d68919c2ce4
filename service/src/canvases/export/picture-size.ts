import { imageSize } from 'image-size';
import type { Picture } from './rich-text.ts';

const types = { png: 'png', jpg: 'jpg', gif: 'gif' } as const;

export interface PictureSize {
  type: keyof typeof types;
  width: number;
  height: number;
}

/**
 * The size at which the canvas shows the picture, but no wider than `mostWidth`. Undefined if the file is no picture.
 */
export function pictureSize(
  { bytes, width: shownWidth = Number.POSITIVE_INFINITY }: Picture,
  mostWidth: number,
): PictureSize | undefined {
  if (!bytes) return undefined;
  try {
    const { width, height, type = '' } = imageSize(bytes);
    const known = types[type as keyof typeof types];
    if (!known || !width || !height) return undefined;
    const scale = Math.min(1, mostWidth / width, shownWidth / width);
    return { type: known, width: Math.round(width * scale), height: Math.round(height * scale) };
  } catch {
    return undefined;
  }
}
