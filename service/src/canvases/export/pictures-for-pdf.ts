import { createCanvas, loadImage } from '@napi-rs/canvas';
import PDFDocument from 'pdfkit';
import type { Picture, RichBlock } from './rich-text.ts';

/**
 * The files of all pictures that can be shown, in formats that the PDF library can read. It would fail at a damaged one,
 * and with it the whole export.
 */
export async function picturesForPdf(blocks: readonly RichBlock[]): Promise<Map<Picture, Buffer>> {
  const files = new Map<Picture, Buffer>();
  for (const picture of picturesIn(blocks)) {
    const { bytes } = picture;
    const file = bytes && (canEmbed(bytes) ? bytes : await redraw(bytes).catch(() => undefined));
    if (file) files.set(picture, file);
  }
  return files;
}

function picturesIn(blocks: readonly RichBlock[]): Picture[] {
  return blocks.flatMap((block): Picture[] => {
    if (block.kind === 'quote') return picturesIn(block.blocks);
    if (block.kind === 'list') return block.items.flatMap((item) => picturesIn(item.blocks));
    if (block.kind === 'table') return block.rows.flat().flatMap((cell) => picturesIn(cell.blocks));
    return 'content' in block ? block.content.filter((inline) => inline.kind === 'picture') : [];
  });
}

function canEmbed(bytes: Buffer): boolean {
  try {
    new PDFDocument().image(bytes, 0, 0);
    return true;
  } catch {
    return false;
  }
}

async function redraw(bytes: Buffer): Promise<Buffer> {
  const image = await loadImage(bytes);
  const canvas = createCanvas(image.width, image.height);
  canvas.getContext('2d').drawImage(image, 0, 0);
  return canvas.toBuffer('image/png');
}
