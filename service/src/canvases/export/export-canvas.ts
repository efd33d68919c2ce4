import { writeFile } from 'node:fs/promises';
import { readRichText } from './rich-text.ts';
import { toMarkdown } from './to-markdown.ts';
import { writePdf } from './to-pdf.ts';
import { toWord } from './to-word.ts';

export type ExportFormat = 'pdf' | 'docx' | 'md';

export interface ExportOrder {
  html: string;
  format: ExportFormat;
  path: string;
}

/** Writes a canvas as a file for other programs. */
export async function exportCanvas({ html, format, path }: ExportOrder): Promise<void> {
  const blocks = readRichText(html);
  if (format === 'pdf') await writePdf(blocks, path);
  else await writeFile(path, format === 'docx' ? await toWord(blocks) : toMarkdown(blocks));
}
