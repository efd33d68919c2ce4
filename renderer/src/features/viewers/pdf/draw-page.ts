import type { PDFDocumentProxy } from 'pdfjs-dist';

/** In dots per inch. Small print is readable at this resolution. A point of the file is 1/72 inch. */
const RESOLUTION = 150;

/** A page as a picture. */
export async function drawPage(pdf: PDFDocumentProxy, pageNumber: number): Promise<Blob> {
  const page = await pdf.getPage(pageNumber);
  const viewport = page.getViewport({ scale: RESOLUTION / 72 });
  const canvas = document.createElement('canvas');
  canvas.width = viewport.width;
  canvas.height = viewport.height;
  await page.render({ canvas, viewport, intent: 'print' }).promise;
  const picture = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/jpeg', 0.92));
  if (!picture) throw new Error(`${pageNumber}쪽을 그리지 못했습니다`);
  return picture;
}
