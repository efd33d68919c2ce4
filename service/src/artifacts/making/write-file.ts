import { writeFile as write } from 'node:fs/promises';
import { typesetPdf } from '../../processing/typeset-pdf.ts';
import { drawChart } from './chart.ts';
import { type Content, withTitle } from './content.ts';
import type { FileFormat } from './formats.ts';
import { toMarkdown, toPlainText } from './plain-texts.ts';
import { toTable } from './table.ts';
import { toWebPage } from './web-page.ts';
import { toWordDocument } from './word-document.ts';
import { toSeparatedText, toWorkbook } from './workbook.ts';

type Writer = (content: Content) => string | Buffer | Promise<string | Buffer>;

const writers: Record<Exclude<FileFormat, 'pdf'>, Writer> = {
  xlsx: ({ blocks }) => toWorkbook(toTable(blocks)),
  csv: ({ blocks }) => toSeparatedText(toTable(blocks)),
  docx: toWordDocument,
  html: toWebPage,
  md: toMarkdown,
  txt: toPlainText,
  png: ({ title, blocks }) => drawChart(title, toTable(blocks)),
};

export async function writeFile(content: Content, format: FileFormat, path: string): Promise<void> {
  if (format === 'pdf') await typesetPdf([withTitle(content)], 'A4', path);
  else await write(path, await writers[format](content));
}
