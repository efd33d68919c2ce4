import { buffer } from 'node:stream/consumers';
import PDFDocument from 'pdfkit';

/** A page that is nothing but a picture. */
export function makeScan(picture: string): Promise<Buffer> {
  const pdf = new PDFDocument({ size: 'A4' });
  pdf.image(picture, 0, 0, { width: pdf.page.width });
  pdf.end();
  return buffer(pdf);
}
