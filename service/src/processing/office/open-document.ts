import { textIn, unpack } from '../archive.ts';
import { type Dialect, readMarkup } from '../markup-blocks.ts';
import type { Layout } from '../typesetting/typeset-pdf.ts';
import { findHeadings } from './find-headings.ts';
import { openDocumentLists } from './lists/open-document-lists.ts';

const openDocumentXml: Dialect = {
  isXml: true,
  paragraphs: new Set(['p', 'h']),
  table: 'table',
  row: 'table-row',
  cells: new Set(['table-cell', 'covered-table-cell']),
  spaces: new Set(['s', 'tab', 'line-break']),
  // The looks of the document, and what was said about it or deleted from it.
  ignored: new Set(
    'meta settings scripts font-face-decls styles automatic-styles master-styles forms binary-data notes annotation tracked-changes'.split(
      ' ',
    ),
  ),
  isHeading: (name, attributes) =>
    name === 'h' || (name === 'frame' && attributes['presentation:class'] === 'title'),
};

export function readOpenDocument(bytes: Uint8Array): Layout {
  const archive = unpack(bytes, /^(content|styles)\.xml$/);
  const styles = 'styles.xml' in archive ? textIn(archive, 'styles.xml') : '';
  return readFlatOpenDocument(textIn(archive, 'content.xml'), styles);
}

/** A whole document in one XML file. */
export function readFlatOpenDocument(source: string, styles = ''): Layout {
  const [beginning = '', ...slides] = source.split(/(?=<draw:page\s)/);
  const isPresentation = slides.length > 0;
  const beforeText = beginning.slice(0, beginning.indexOf('<office:body'));
  const dialect = { ...openDocumentXml, ...openDocumentLists([styles, beforeText]) };
  const sections = (isPresentation ? slides : [beginning]).map((part) => readMarkup(part, dialect));
  return { sections: findHeadings(sections), pageSize: isPresentation ? 'slide' : 'A4' };
}
