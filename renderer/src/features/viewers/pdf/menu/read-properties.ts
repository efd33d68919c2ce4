/*
 * Collects the properties of a PDF file as texts ready to show in the given language. The
 * metadata, the first page and, where needed, the download size are awaited in turn, so a failure
 * of one rejects the whole reading.
 */
import { PDFDateString, type PDFDocumentProxy } from 'pdfjs-dist';
import type { Properties } from './properties.ts';

/** Fields that the library's types lack. */
interface Metadata {
  info: Record<string, string>;
  /** Undefined if the file was loaded as a whole. */
  contentLength?: number;
}

export async function readProperties(pdf: PDFDocumentProxy, language: string): Promise<Properties> {
  const { info, contentLength } = (await pdf.getMetadata()) as unknown as Metadata;
  // A text that the library can't read as a date leaves the field undefined.
  const date = (text = '') =>
    PDFDateString.toDateObject(text)?.toLocaleString(language, { dateStyle: 'long', timeStyle: 'short' });
  // A point is 1/72 inch and an inch 25.4 mm, so 595 points give 210.
  const millimetres = (points: number) => Math.round((points / 72) * 25.4);
  // The first page stands for the whole file; others may differ in size.
  const page = await pdf.getPage(1);
  const { width, height } = page.getViewport({ scale: 1 });
  return {
    fileSize: formatSize(contentLength ?? (await pdf.getDownloadInfo()).length, language),
    documentTitle: info.Title,
    author: info.Author,
    subject: info.Subject,
    keywords: info.Keywords,
    created: date(info.CreationDate),
    modified: date(info.ModDate),
    creator: info.Creator,
    producer: info.Producer,
    version: info.PDFFormatVersion,
    pagesCount: pdf.numPages.toLocaleString(language),
    pageSize: `${millimetres(width)} × ${millimetres(height)} mm`,
  };
}

function formatSize(bytes: number, language: string): string {
  // Units are decimal: 1,500,000 bytes become 1.5 megabytes, 420,000 become 420 kilobytes.
  const isSmall = bytes < 1_000_000;
  const size = isSmall ? bytes / 1000 : bytes / 1_000_000;
  return size.toLocaleString(language, {
    style: 'unit',
    unit: isSmall ? 'kilobyte' : 'megabyte',
    maximumFractionDigits: 1,
  });
}
