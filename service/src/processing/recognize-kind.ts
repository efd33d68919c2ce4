import { unpack } from './archive.ts';
import type { DocumentKind } from './document-kinds.ts';

/** Documents that are shown as pages, whichever of these they are. */
const pageKinds = new Set<DocumentKind | undefined>([
  'pdf',
  'openXml',
  'openDocument',
  'richText',
  'word97',
  'powerPoint97',
  'hwp5',
]);

/** By a stream that only they have. */
const compoundFiles = {
  WordDocument: 'word97',
  'PowerPoint Document': 'powerPoint97',
  BodyText: 'hwp5',
} as const;

/** What a document is, by what it holds: people rename files, and programs save one kind under the name of another. */
export function recognizeKind(bytes: Buffer, named: DocumentKind): DocumentKind | 'webDocument' {
  if (!pageKinds.has(named)) return named;
  const beginning = bytes.toString('latin1', 0, 1024);
  if (beginning.includes('%PDF-')) return 'pdf';
  if (beginning.startsWith('{\\rtf')) return 'richText';
  if (beginning.startsWith('PK\x03\x04')) {
    return 'content.xml' in unpack(bytes, /^content\.xml$/) ? 'openDocument' : 'openXml';
  }
  if (beginning.startsWith('\xd0\xcf\x11\xe0')) {
    const stream = Object.entries(compoundFiles).find(([name]) => bytes.includes(name, 'utf16le'));
    return stream?.[1] ?? named;
  }
  return /<(!doctype\s+html|html)[\s>]/i.test(beginning) ? 'webDocument' : named;
}
