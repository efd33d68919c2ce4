/*
 * Checks that the readers of several office formats put the right bullet or number before list
 * items. Most tests build a tiny document in memory, give it to its reader and turn the resulting
 * layout into plain strings through marksIn; the old Word format comes from a stored file instead.
 * Mark and text are compared as one string, so a missing or miscounted mark shows in the expected
 * list.
 */
import { readFileSync } from 'node:fs';
import { AlignmentType, Document, LevelFormat, Packer, Paragraph } from 'docx';
import { strToU8, zipSync } from 'fflate';
import { expect, test } from 'vitest';
import type { Layout } from '../../typesetting/typeset-pdf.ts';
import { readOpenDocument } from '../open-document.ts';
import { readOpenXml } from '../open-xml.ts';
import { readRichText } from '../rich-text.ts';
import { readWord97 } from '../word-97.ts';

/**
 * A table gives false, which keeps its place in the expected lists without its cells. A block
 * without a mark gives only its text, since trim takes away the space before it.
 */
const marksIn = ({ sections }: Layout) =>
  sections.flat().map((block) => block.kind !== 'table' && `${block.mark ?? ''} ${block.text}`.trim());
const archiveOf = (parts: Record<string, string>) =>
  zipSync(Object.fromEntries(Object.entries(parts).map(([name, content]) => [name, strToU8(content)])));

test('the items of lists in Word documents have their bullets and numbers', async () => {
  const item = (text: string, reference: string, level = 0) =>
    new Paragraph({ text, numbering: { reference, level } });
  // In the text of a level, %1 and %2 are the numbers of the first and second level, so the second
  // shows its parent's number too: 1.a) is item a below item 1.
  const levels = [
    { level: 0, format: LevelFormat.DECIMAL, text: '%1.', alignment: AlignmentType.START },
    { level: 1, format: LevelFormat.LOWER_LETTER, text: '%1.%2)', alignment: AlignmentType.START },
  ];
  const children = [
    new Paragraph('What to pack before we leave.'),
    new Paragraph({ text: 'Passports', bullet: { level: 0 } }),
    new Paragraph({ text: 'Tickets', bullet: { level: 1 } }),
    item('Pack.', 'steps'),
    item('Shoes.', 'steps', 1),
    item('Socks.', 'steps', 1),
    item('Leave.', 'steps'),
    item('Lock up.', 'steps', 1),
  ];
  const document = new Document({
    numbering: { config: [{ reference: 'steps', levels }] },
    sections: [{ children }],
  });
  // "Leave." raises the first level to 2 and ends the letters below it, so "Lock up." is 2.a) and
  // not 2.c).
  expect(marksIn(readOpenXml(new Uint8Array(await Packer.toBuffer(document))))).toEqual([
    'What to pack before we leave.',
    '• Passports',
    '• Tickets',
    '1. Pack.',
    '1.a) Shoes.',
    '1.b) Socks.',
    '2. Leave.',
    '2.a) Lock up.',
  ]);
});

test('the items of lists in old word processor documents have the marks of their lists and styles', async () => {
  const content = readFileSync(new URL('../../testing/packing.doc', import.meta.url));
  // "Leave." stands twice, first numbered and then plain. word-97-lists.ts finds marks by the
  // words of a paragraph and hands them out in order, so the last one must not get 2. again. The
  // false is a table between the Korean clauses.
  expect(marksIn(await readWord97(content))).toEqual([
    'What to pack before we leave.',
    '• Passports',
    '1. Pack.',
    '1.a) Shoes.',
    '1.b) Socks.',
    '2. Leave.',
    '제1조 업무를 정한다.',
    '가. 제품을 보관한다.',
    false,
    '제2조 기한을 정한다.',
    'Leave.',
  ]);
});

test('the items of lists in OpenDocument files have the marks of their styles', () => {
  const level = (number: number, kind: string) => `<text:list-level-style-${kind} text:level="${number}"/>`;
  // Dots goes into styles.xml and L1 into the automatic styles of content.xml, so both sources
  // have to be read for the marks to come out.
  const styles = `<text:list-style style:name="Dots">${level(1, 'bullet')}${level(2, 'bullet')}</text:list-style>`;
  const numbers = `<text:list-style style:name="L1">
    ${level(1, 'number style:num-format="1" style:num-suffix="."')}
    ${level(2, 'number style:num-format="a" style:num-suffix=")" text:display-levels="2"')}</text:list-style>`;
  const paragraph = (text: string) => `<text:p>${text}</text:p>`;
  const item = (...content: string[]) => `<text:list-item>${content.join('')}</text:list-item>`;
  const list = (style: string, ...items: string[]) => `<text:list ${style}>${items.join('')}</text:list>`;
  // The second paragraph of an item stays without a mark. The inner list names no style and takes
  // L1 from the list around it, which gives 1.a). With continue-numbering the next list goes on at
  // 2, and the last, without it, begins at 1 again.
  const text = [
    list('text:style-name="Dots"', item(paragraph('Passports'), paragraph('All of them.'))),
    list(
      'text:style-name="L1"',
      item(paragraph('Pack.'), list('', item(paragraph('Shoes.')), item(paragraph('Socks.')))),
    ),
    paragraph('Then wait.'),
    list('text:style-name="L1" text:continue-numbering="true"', item(paragraph('Leave.'))),
    list('text:style-name="L1"', item(paragraph('Arrive.'))),
  ];
  const document = archiveOf({
    'styles.xml': `<office:document-styles><office:styles>${styles}</office:styles></office:document-styles>`,
    'content.xml': `<office:document-content><office:automatic-styles>${numbers}</office:automatic-styles>
      <office:body><office:text>${text.join('')}</office:text></office:body></office:document-content>`,
  });
  expect(marksIn(readOpenDocument(document))).toEqual([
    '• Passports',
    'All of them.',
    '1. Pack.',
    '1.a) Shoes.',
    '1.b) Socks.',
    'Then wait.',
    '2. Leave.',
    '1. Arrive.',
  ]);
});

test('the items of lists in rich text have the marks that it brings for older programs', () => {
  const mark = (text: string) => `{\\listtext\\pard\\plain${text}\\tab}`;
  // The first two marks become bullets only through the Symbol font. Keys has its bullet as
  // Unicode 8226, followed by a byte for programs that do not know Unicode, which must not be read
  // as a second sign. The bytes b0 and a1 make 가 only when read together in code page 949.
  const paragraphs = [
    'What to pack.',
    // A picture of the font, and half a letter of Korean.
    `${mark("\\f1 \\'b7")}Passports`,
    `${mark('\\f1 l')}Tickets`,
    `${mark("\\u8226\\'95")}Keys`,
    `{\\pntext\\f0 1.\\tab}Pack.`,
    `${mark(" \\'b0\\'a1.")}Leave.`,
    'Then wait.',
  ];
  const fonts = '{\\fonttbl{\\f0 Calibri;}{\\f1\\froman\\fcharset2 Symbol;}}';
  const table = `\\trowd\\intbl ${mark(' 2.')}Rent\\cell 800\\cell\\row`;
  const layout = readRichText(
    Buffer.from(
      `{\\rtf1\\ansi\\ansicpg949${fonts}${paragraphs.map((text) => `${text}\\par`).join('\n')}${table}}`,
    ),
  );
  expect(marksIn(layout)).toEqual([
    'What to pack.',
    '• Passports',
    '• Tickets',
    '• Keys',
    '1. Pack.',
    '가. Leave.',
    'Then wait.',
    false,
  ]);
  // marksIn reduces the table to false, so its cells are checked here: a mark inside a cell
  // becomes part of the cell's text.
  expect(layout.sections.flat().at(-1)).toEqual({ kind: 'table', rows: [['2. Rent', '800']] });
});

test('paragraphs in Hangul documents have the marks of their shapes', () => {
  const shape = (id: number, heading: string) => `<hh:paraPr id="${id}"><hh:heading ${heading}/></hh:paraPr>`;
  // Levels count from 1 in a numbering but from 0 in a heading, so shape 2 with level 1 uses the
  // second paraHead. The outline of shape 1 refers to 0, which no numbering here has, and is still
  // expected to count with numbering 1.
  const header = `<hh:head><hh:numbering id="1" start="0">
    <hh:paraHead start="1" level="1" numFormat="DIGIT">제^1조</hh:paraHead>
    <hh:paraHead start="1" level="2" numFormat="HANGUL_SYLLABLE">^2.</hh:paraHead></hh:numbering>
    ${shape(0, 'type="NONE" idRef="0" level="0"')}${shape(1, 'type="OUTLINE" idRef="0" level="0"')}
    ${shape(2, 'type="NUMBER" idRef="1" level="1"')}${shape(3, 'type="BULLET" idRef="1" level="0"')}</hh:head>`;
  const paragraphs = [
    [0, '다음과 같이 합의한다.'],
    [1, '업무를 정한다.'],
    [2, '제품을 보관한다.'],
    [2, '제품을 배송한다.'],
    [1, '기한을 정한다.'],
    [3, '휴일은 뺀다.'],
  ].map(([id, text]) => `<hp:p paraPrIDRef="${id}"><hp:run><hp:t>${text}</hp:t></hp:run></hp:p>`);
  const section = `<hs:sec>${paragraphs.join('')}</hs:sec>`;
  const document = archiveOf({ 'Contents/header.xml': header, 'Contents/section0.xml': section });
  expect(marksIn(readOpenXml(document))).toEqual([
    '다음과 같이 합의한다.',
    '제1조 업무를 정한다.',
    '가. 제품을 보관한다.',
    '나. 제품을 배송한다.',
    '제2조 기한을 정한다.',
    '• 휴일은 뺀다.',
  ]);
});

test('texts on slides have marks of their own, or those of their layout and its master', () => {
  const paragraph = (text: string, looks = '') => `<a:p>${looks}<a:r><a:t>${text}</a:t></a:r></a:p>`;
  const numbered = '<a:pPr><a:buAutoNum type="arabicPeriod"/></a:pPr>';
  const shape = (place: string, ...content: string[]) =>
    `<p:sp><p:nvPr>${place}</p:nvPr><p:txBody><a:lstStyle/>${content.join('')}</p:txBody></p:sp>`;
  const relation = (target: string) =>
    `<Relationships><Relationship Id="r1" Target="${target}"/></Relationships>`;
  // The placeholder with idx 1 finds no level in its layout's empty list style and goes on to the
  // master, which has bullets for both levels; "By the way" turns its own off. For the caption,
  // the layout's buNone wins over the master's bullet. The last shape is no placeholder and
  // inherits nothing, so "Later" is bare.
  const slide = [
    shape('<p:ph type="title"/>', paragraph('Moving')),
    shape(
      '<p:ph idx="1"/>',
      paragraph('Boxes'),
      paragraph('Tape', '<a:pPr lvl="1"/>'),
      paragraph('By the way', '<a:pPr><a:buNone/></a:pPr>'),
    ),
    shape('<p:ph type="body" idx="2"/>', paragraph('A caption')),
    shape('', paragraph('Pack', numbered), paragraph('Leave', numbered), paragraph('Later')),
  ];
  const presentation = archiveOf({
    'ppt/presentation.xml': '<p:presentation><p:sldId r:id="r1"/></p:presentation>',
    'ppt/_rels/presentation.xml.rels': relation('slides/slide1.xml'),
    'ppt/slides/slide1.xml': `<p:sld>${slide.join('')}</p:sld>`,
    'ppt/slides/_rels/slide1.xml.rels': relation('../slideLayouts/slideLayout2.xml'),
    'ppt/slideLayouts/slideLayout2.xml': `<p:sldLayout><p:sp><p:ph idx="1"/><a:lstStyle/></p:sp><p:sp>
      <p:ph type="body" idx="2"/><a:lstStyle><a:lvl1pPr><a:buNone/></a:lvl1pPr></a:lstStyle></p:sp></p:sldLayout>`,
    'ppt/slideLayouts/_rels/slideLayout2.xml.rels': relation('../slideMasters/slideMaster1.xml'),
    'ppt/slideMasters/slideMaster1.xml': `<p:sldMaster><p:txStyles><p:titleStyle><a:lvl1pPr><a:buNone/></a:lvl1pPr>
      </p:titleStyle><p:bodyStyle><a:lvl1pPr><a:buChar char="•"/></a:lvl1pPr><a:lvl2pPr><a:buChar char="–"/></a:lvl2pPr>
      </p:bodyStyle></p:txStyles></p:sldMaster>`,
  });
  // Tape has the common bullet although the master names a dash for its level: that there is a
  // bullet is kept, but not its sign.
  expect(marksIn(readOpenXml(presentation))).toEqual([
    'Moving',
    '• Boxes',
    '• Tape',
    'By the way',
    'A caption',
    '1. Pack',
    '2. Leave',
    'Later',
  ]);
});
