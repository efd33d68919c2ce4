import type { PDFDocumentProxy } from 'pdfjs-dist';

/** Keeps a copy of the file as it is shown, under the name of its document. */
export async function savePdf(pdf: PDFDocumentProxy, fileName: string): Promise<void> {
  const copy = new Blob([(await pdf.getData()) as BlobPart], { type: 'application/pdf' });
  const address = URL.createObjectURL(copy);
  const link = document.createElement('a');
  link.href = address;
  link.download = `${fileName.replace(/\.[^.]+$/, '')}.pdf`;
  link.click();
  URL.revokeObjectURL(address);
}
