import { serialize } from 'node:v8';
import { makeSearchEntry } from '../answers/search-entry.ts';
import { processDocument } from '../processing/process-document.ts';
import type { DocumentFile } from '../processing/types.ts';

export interface ReadDocument {
  /** A serialized `SearchEntry`: whoever passes it on need not take it apart. */
  entry: Uint8Array<ArrayBuffer>;
  /** The path of a PDF in the file's `workDir` that is shown in place of the document. */
  renderedPdf?: string;
}

export async function readDocument(file: DocumentFile): Promise<ReadDocument> {
  const { passages, renderedPdf } = await processDocument(file);
  return { entry: serialize(makeSearchEntry(file.filename, passages)), renderedPdf };
}

export async function readText(file: DocumentFile): Promise<string> {
  const { passages } = await processDocument(file);
  return passages.map(({ text }) => text).join('\n');
}
