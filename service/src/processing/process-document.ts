import { readFile } from 'node:fs/promises';
import { extname } from 'node:path';
import { decodeText } from '#shared/service-api/decode-text.ts';
import { readImage } from './readers/image.ts';
import { readMarkdown } from './readers/markdown.ts';
import { readOfficeDocument } from './readers/office-document.ts';
import { readPdf } from './readers/pdf.ts';
import { readPlainText } from './readers/plain-text.ts';
import { readSeparatedText, readWorkbook } from './readers/spreadsheet.ts';
import { readWebPage } from './readers/web-page.ts';
import type { DocumentFile, Passage, ProcessedDocument } from './types.ts';

/** Above this a text is a log or a dump that nobody asks about, and would hold up everything else. */
const MAX_TEXT_BYTES = 20 * 1024 * 1024;

const textReaders: Record<string, (text: string) => Passage[]> = {
  '.txt': readPlainText,
  '.md': readMarkdown,
  '.html': readWebPage,
  '.htm': readWebPage,
  '.csv': (text) => readSeparatedText(text, ','),
  '.tsv': (text) => readSeparatedText(text, '\t'),
};

/**
 * Takes the text out of a document; rejects when it can't. Runs in a thread of its own, which ends
 * at once when the work is no longer wanted.
 */
export async function processDocument(file: DocumentFile): Promise<ProcessedDocument> {
  const bytes = await readFile(file.path);
  const ending = extname(file.filename).toLowerCase();
  const readText = textReaders[ending];
  if (readText) {
    if (bytes.length > MAX_TEXT_BYTES) throw new Error('The text is too long');
    return { passages: readText(decodeText(bytes)) };
  }
  switch (ending) {
    case '.docx':
    case '.pptx':
    case '.hwpx':
      return readOfficeDocument(bytes, file.workDir);
    case '.xlsx':
    case '.xls':
    case '.xlsb':
      return { passages: readWorkbook(bytes) };
    case '.pdf':
      return { passages: await readPdf(bytes) };
    default:
      // Pictures out of the clipboard have no name to go by.
      if (file.contentType.startsWith('image/')) return { passages: await readImage(bytes, file.workDir) };
      throw new Error(`Documents like ${file.filename} can't be read`);
  }
}
