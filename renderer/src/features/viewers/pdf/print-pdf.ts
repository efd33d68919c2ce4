import type { PDFDocumentProxy } from 'pdfjs-dist';

/** Dots per inch; a point of the file is 1/72 inch. */
const RESOLUTION = 150;

/** Hands all pages to the system's print dialog, as pictures in a frame that nobody sees. */
export async function printPdf(pdf: PDFDocumentProxy): Promise<void> {
  const frame = document.createElement('iframe');
  frame.style.display = 'none';
  document.body.append(frame);
  const paper = frame.contentDocument;
  if (!paper) return;
  const style = paper.createElement('style');
  style.textContent =
    '@page { margin: 0 } body { margin: 0 } img { display: block; width: 100%; break-after: page }';
  paper.head.append(style);
  const addresses: string[] = [];
  try {
    for (let pageNumber = 1; pageNumber <= pdf.numPages; pageNumber++) {
      const address = URL.createObjectURL(await drawPage(pdf, pageNumber));
      addresses.push(address);
      const image = paper.createElement('img');
      image.src = address;
      paper.body.append(image);
      await image.decode();
    }
    // Returns when the dialog has closed.
    frame.contentWindow?.print();
  } finally {
    for (const address of addresses) URL.revokeObjectURL(address);
    frame.remove();
  }
}

async function drawPage(pdf: PDFDocumentProxy, pageNumber: number): Promise<Blob> {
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
