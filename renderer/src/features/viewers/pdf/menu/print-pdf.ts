/*
 * Prints a PDF by drawing one page after another as a picture into a hidden frame and then
 * printing that frame. The addresses of the pictures are collected on the way, so that they can be
 * released whether the printing succeeds, fails or is given up.
 */
import type { PDFDocumentProxy } from 'pdfjs-dist';
import { drawPage } from '../draw-page.ts';

interface Preparation {
  signal: AbortSignal;
  /** Is called before each page, which takes a moment. */
  onPage(pageNumber: number): void;
}

/** Prints all pages as pictures in a hidden frame. */
export async function printPdf(pdf: PDFDocumentProxy, { signal, onPage }: Preparation): Promise<void> {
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
      onPage(pageNumber);
      const address = URL.createObjectURL(await drawPage(pdf, pageNumber));
      // Noted before the check for an abort, so that it is released even if the printing ends
      // right there.
      addresses.push(address);
      signal.throwIfAborted();
      const image = paper.createElement('img');
      image.src = address;
      paper.body.append(image);
      // The dialog must not open before the pictures are ready. One that can't be decoded ends the
      // whole printing.
      await image.decode();
    }
    // Returns when the dialog has closed.
    frame.contentWindow?.print();
  } finally {
    for (const address of addresses) URL.revokeObjectURL(address);
    frame.remove();
  }
}
