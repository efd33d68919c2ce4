import { Parser } from 'htmlparser2';
import { type Archive, textIn, unpack } from '../archive.ts';
import { type Dialect, readMarkup } from '../markup-blocks.ts';
import type { Layout } from '../typesetting/typeset-pdf.ts';
import { UnreadableDocument } from '../unreadable-document.ts';
import { findHeadings } from './find-headings.ts';
import { hangulLists } from './lists/hangul-lists.ts';
import { slideLists } from './lists/slide-lists.ts';
import { wordLists } from './lists/word-lists.ts';

/** Word processors, presentations and Hangul documents call the same things by the same names. */
const officeXml: Dialect = {
  isXml: true,
  text: 't',
  paragraphs: new Set(['p']),
  table: 'tbl',
  row: 'tr',
  cells: new Set(['tc']),
  reachOf: (name, attributes) => {
    if (name === 'gridSpan') return { columns: Number(attributes['w:val'] ?? 1) };
    if (name === 'tc' && attributes.vMerge) return { isContinued: true };
    if (name === 'vMerge') return { isContinued: attributes['w:val'] !== 'restart' };
    return name === 'cellSpan'
      ? { columns: Number(attributes.colSpan ?? 1), rows: Number(attributes.rowSpan ?? 1) }
      : undefined;
  },
  spaces: new Set(['br', 'tab', 'cr', 'lineBreak', 'fwSpace', 'nbSpace']),
  // What was moved away, and the copies for programs that know fewer features.
  ignored: new Set(['moveFrom', 'Fallback']),
  isHeading: (name, { type, 'w:val': style = '' }) =>
    (name === 'ph' && /^(title|ctrTitle)$/.test(type ?? '')) ||
    (name === 'pStyle' && /^(title|heading|제목)/i.test(style)),
};

const partNames = new RegExp(
  [
    'word/(document\\d*|footnotes|endnotes|numbering)\\.xml',
    'ppt/(_rels/)?presentation\\.xml(\\.rels)?',
    'ppt/(slides|slideLayouts|slideMasters)/(_rels/)?\\w+\\.xml(\\.rels)?',
    'Contents/(header|section\\d+)\\.xml',
  ]
    .map((name) => `^${name}$`)
    .join('|'),
);

const NUMBERING = 'word/numbering.xml';
const HANGUL_HEADER = 'Contents/header.xml';

export function readOpenXml(bytes: Uint8Array): Layout {
  const archive = unpack(bytes, partNames);
  const isPresentation = 'ppt/presentation.xml' in archive;
  const parts = isPresentation ? slideNames(archive) : Object.keys(archive).filter(isBody).sort(byNumber);
  if (parts.length === 0) throw new UnreadableDocument('DamagedFile');
  const notes = readNotes(archive);
  const dialect: Dialect = {
    ...officeXml,
    noteOf: (name, { 'w:id': id }) => notes.get(`${name} ${id}`),
  };
  const marksOf = listMarks(archive, isPresentation);
  const sections = parts.map((name) =>
    readMarkup(textIn(archive, name), { ...dialect, markOf: marksOf(name) }),
  );
  return { sections: findHeadings(sections), pageSize: isPresentation ? 'slide' : 'A4' };
}

function isBody(name: string): boolean {
  return /(document\d*|section\d+)\.xml$/.test(name);
}

/** Each program keeps the marks of lists in a way of its own. */
function listMarks(archive: Archive, isPresentation: boolean): (part: string) => Dialect['markOf'] {
  if (isPresentation) return slideLists(archive);
  const marks =
    HANGUL_HEADER in archive
      ? hangulLists(textIn(archive, HANGUL_HEADER))
      : wordLists(NUMBERING in archive ? textIn(archive, NUMBERING) : '');
  return () => marks;
}

/** By the name and the number of what refers to them. */
function readNotes(archive: Archive): ReadonlyMap<string, string> {
  const notes = ['footnote', 'endnote'].flatMap((kind) => {
    const part = `word/${kind}s.xml`;
    if (!(part in archive)) return [];
    const all = textIn(archive, part).matchAll(
      new RegExp(`<w:${kind}\\s[^>]*?w:id="(-?\\d+)"[^>]*>(.*?)</w:${kind}>`, 'gs'),
    );
    return Array.from(all, ([, id, content = '']) => {
      const blocks = readMarkup(content, officeXml);
      const text = blocks.flatMap((block) => (block.kind === 'table' ? block.rows.flat() : block.text));
      return [`${kind}Reference ${id}`, text.join(' ')] as const;
    });
  });
  return new Map(notes);
}

const { compare: byNumber } = new Intl.Collator('en', { numeric: true });

/** In the order in which they are shown, which is not that of their numbers. */
function slideNames(archive: Archive): string[] {
  const targets = new Map(
    elements(archive, 'ppt/_rels/presentation.xml.rels', 'Relationship').map(({ Id, Target }) => [
      Id,
      Target,
    ]),
  );
  return elements(archive, 'ppt/presentation.xml', 'p:sldId').flatMap((slide) => {
    const target = targets.get(slide['r:id']);
    return target ? [target.startsWith('/') ? target.slice(1) : `ppt/${target}`] : [];
  });
}

function elements(archive: Archive, name: string, element: string): Record<string, string>[] {
  const found: Record<string, string>[] = [];
  const onopentag = (tag: string, attributes: Record<string, string>) => {
    if (tag === element) found.push(attributes);
  };
  new Parser({ onopentag }, { xmlMode: true }).end(textIn(archive, name));
  return found;
}
