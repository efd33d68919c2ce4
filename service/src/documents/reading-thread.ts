import { serialize } from 'node:v8';
import type { DocumentRemark } from '#shared/service-api/documents.ts';
import { makeSearchEntry } from '../answers/search-entry.ts';
import { processDocument } from '../processing/process-document.ts';
import type { DocumentFile } from '../processing/types.ts';
import { UnreadableDocument } from '../processing/unreadable-document.ts';

export interface ReadDocument {
  /** A serialized `SearchEntry`: whoever passes it on need not take it apart. A document that can't be read has none. */
  entry?: Uint8Array<ArrayBuffer>;
  /** The path of a PDF in the file's `workDir` that is shown in place of the document. */
  renderedPdf?: string;
  remark?: DocumentRemark;
}

export async function readDocument(file: DocumentFile): Promise<ReadDocument> {
  try {
    const { passages, ...shown } = await processDocument(file);
    return { entry: serialize(makeSearchEntry(file.filename, passages)), ...shown };
  } catch (error) {
    // Between threads an error keeps nothing but its message.
    if (error instanceof UnreadableDocument) return { remark: error.remark };
    throw error;
  }
}

export async function readText(file: DocumentFile): Promise<string> {
  const { passages } = await processDocument(file);
  return passages.map(({ text }) => text).join('\n');
}

export { readCited } from '../processing/excerpts/read-cited.ts';
export { readExcerpt } from '../processing/excerpts/read-excerpt.ts';
export { drawPdfPage, findOnPages } from '../processing/readers/pdf-pages.ts';
export { shrinkPicture } from '../processing/shrink-picture.ts';
