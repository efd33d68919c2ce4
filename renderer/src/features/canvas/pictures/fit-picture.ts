import { imageSize } from 'image-size';
import { toDataUrl } from '#renderer/shared/data-url.ts';

const MAX_INPUT_BYTES = 32 * 1024 * 1024;
const MAX_PIXELS = 32_000_000;
/** Twice the size on the page, for high-resolution screens and for print. */
const LARGEST = { width: 1286, height: 1942 };
/** Smaller files are kept as they are. Converting a GIF would stop its animation, so its limit is higher. */
const KEPT_BYTES = { jpg: 1024 * 1024, png: 1024 * 1024, gif: 4 * 1024 * 1024 };

/** Each is the key of its message under `common:canvas`. */
export type PictureFault =
  | 'imageFormatUnsupported'
  | 'imageInputTooLarge'
  | 'imageResolutionTooLarge'
  | 'imageInsertFailed'
  | 'imageCanvasTooLarge';

export class PictureError extends Error {
  readonly fault: PictureFault;

  constructor(fault: PictureFault) {
    super(fault);
    this.fault = fault;
  }
}

export interface FittedPicture {
  /** A data URL. */
  source: string;
  width: number;
  height: number;
}

/** Converts a picture for a canvas: no larger than needed, and in a format that exports support. */
export async function fitPicture(file: Blob): Promise<FittedPicture> {
  if (file.size > MAX_INPUT_BYTES) throw new PictureError('imageInputTooLarge');
  const { type, width, height } = await measure(file);
  if (width * height > MAX_PIXELS) throw new PictureError('imageResolutionTooLarge');
  const isFitting = width <= LARGEST.width && height <= LARGEST.height;
  const isKept = type !== 'webp' && (isFitting || type === 'gif') && file.size <= KEPT_BYTES[type];
  if (!isKept) return redraw(file, type);
  return { source: await toDataUrl(new Blob([file], { type: mimeTypes[type] })), width, height };
}

const mimeTypes = { jpg: 'image/jpeg', png: 'image/png', gif: 'image/gif', webp: 'image/webp' };

interface Measures {
  type: keyof typeof mimeTypes;
  width: number;
  height: number;
}

/** Reads only the header of the file, since decoding even a small file may need too much memory. */
async function measure(file: Blob): Promise<Measures> {
  const bytes = new Uint8Array(await file.arrayBuffer());
  let size: ReturnType<typeof imageSize>;
  try {
    size = imageSize(bytes);
  } catch {
    throw new PictureError('imageInsertFailed');
  }
  if (!Object.hasOwn(mimeTypes, size.type ?? '')) throw new PictureError('imageFormatUnsupported');
  return size as Measures;
}

async function redraw(file: Blob, type: Measures['type']): Promise<FittedPicture> {
  const picture = await createImageBitmap(file).catch(() => {
    throw new PictureError('imageInsertFailed');
  });
  const scale = Math.min(1, LARGEST.width / picture.width, LARGEST.height / picture.height);
  const fitted = (side: number) => Math.max(1, Math.round(side * scale));
  const canvas = new OffscreenCanvas(fitted(picture.width), fitted(picture.height));
  const context = canvas.getContext('2d') as OffscreenCanvasRenderingContext2D;
  context.imageSmoothingQuality = 'high';
  context.drawImage(picture, 0, 0, canvas.width, canvas.height);
  picture.close();
  const toPicture = async (blob: Blob) => ({
    source: await toDataUrl(blob),
    width: canvas.width,
    height: canvas.height,
  });
  if (type !== 'jpg') {
    const exact = await canvas.convertToBlob({ type: 'image/png' });
    if (exact.size <= KEPT_BYTES.png) return toPicture(exact);
  }
  // JPEG has no transparency, so transparent parts become white like the page.
  context.globalCompositeOperation = 'destination-over';
  context.fillStyle = 'white';
  context.fillRect(0, 0, canvas.width, canvas.height);
  return toPicture(await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.85 }));
}
