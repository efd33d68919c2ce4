import { strToU8, zipSync } from 'fflate';
import { type Block, blocksOf, escapeXml } from '../blocks.ts';

const namespaces = [
  'xmlns:ha="http://www.hancom.co.kr/hwpml/2011/app"',
  'xmlns:hp="http://www.hancom.co.kr/hwpml/2011/paragraph"',
  'xmlns:hs="http://www.hancom.co.kr/hwpml/2011/section"',
  'xmlns:hc="http://www.hancom.co.kr/hwpml/2011/core"',
  'xmlns:hh="http://www.hancom.co.kr/hwpml/2011/head"',
].join(' ');
const declaration = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>';

/** The width between the margins of an A4 page, in hundredths of a point. */
const TEXT_WIDTH = 42520;
const ROW_HEIGHT = 1800;

export function writeHangulDocument(markdown: string): Buffer {
  const files = {
    'version.xml': `<hv:HCFVersion xmlns:hv="http://www.hancom.co.kr/hwpml/2011/version" tagetApplication="WORDPROCESSOR" major="5" minor="1" micro="0" buildNumber="1" xmlVersion="1.4"/>`,
    'META-INF/container.xml': `<ocf:container xmlns:ocf="urn:oasis:names:tc:opendocument:xmlns:container"><ocf:rootfiles><ocf:rootfile full-path="Contents/content.hpf" media-type="application/hwpml-package+xml"/></ocf:rootfiles></ocf:container>`,
    'Contents/content.hpf': `<opf:package xmlns:opf="http://www.idpf.org/2007/opf/" version="" unique-identifier="" id=""><opf:metadata><opf:language>ko</opf:language></opf:metadata><opf:manifest><opf:item id="header" href="Contents/header.xml" media-type="application/xml"/><opf:item id="section0" href="Contents/section0.xml" media-type="application/xml"/></opf:manifest><opf:spine><opf:itemref idref="header"/><opf:itemref idref="section0"/></opf:spine></opf:package>`,
    'Contents/header.xml': header(),
    'Contents/section0.xml': `<hs:sec ${namespaces}>${blocksOf(markdown).map(toElement).join('')}</hs:sec>`,
  };
  const entries = Object.entries(files).map(([name, xml]) => [name, strToU8(`${declaration}${xml}`)]);
  // Programs tell the format by its first entry, which is stored as it is.
  const mimetype = [strToU8('application/hwp+zip'), { level: 0 }] as const;
  return Buffer.from(zipSync({ mimetype, ...Object.fromEntries(entries) }, { mtime: '2025-01-01' }));
}

function toElement(block: Block): string {
  if (block.kind === 'table') return paragraph(`<hp:run charPrIDRef="0">${table(block.rows)}</hp:run>`);
  return textParagraph(block.text, block.kind === 'heading' ? 1 : 0);
}

function textParagraph(text: string, style: 0 | 1 = 0): string {
  return paragraph(`<hp:run charPrIDRef="${style}"><hp:t>${escapeXml(text)}</hp:t></hp:run>`);
}

function paragraph(content: string): string {
  return `<hp:p id="0" paraPrIDRef="0" styleIDRef="0" pageBreak="0" columnBreak="0" merged="0">${content}</hp:p>`;
}

function table(rows: string[][]): string {
  const columns = rows[0]?.length ?? 1;
  const width = Math.floor(TEXT_WIDTH / columns);
  const cell = (text: string, row: number, column: number) =>
    `<hp:tc name="" header="0" hasMargin="0" protect="0" editable="0" dirty="0" borderFillIDRef="2"><hp:subList id="" textDirection="HORIZONTAL" lineWrap="BREAK" vertAlign="CENTER">${textParagraph(text)}</hp:subList><hp:cellAddr colAddr="${column}" rowAddr="${row}"/><hp:cellSpan colSpan="1" rowSpan="1"/><hp:cellSz width="${width}" height="${ROW_HEIGHT}"/><hp:cellMargin left="510" right="510" top="141" bottom="141"/></hp:tc>`;
  const lines = rows.map(
    (cells, row) => `<hp:tr>${cells.map((text, column) => cell(text, row, column)).join('')}</hp:tr>`,
  );
  return `<hp:tbl id="1" zOrder="0" numberingType="TABLE" textWrap="TOP_AND_BOTTOM" pageBreak="CELL" repeatHeader="1" rowCnt="${rows.length}" colCnt="${columns}" cellSpacing="0" borderFillIDRef="2"><hp:sz width="${TEXT_WIDTH}" widthRelTo="ABSOLUTE" height="${ROW_HEIGHT * rows.length}" heightRelTo="ABSOLUTE" protect="0"/><hp:pos treatAsChar="1" vertRelTo="PARA" horzRelTo="COLUMN" vertAlign="TOP" horzAlign="LEFT" vertOffset="0" horzOffset="0"/><hp:outMargin left="0" right="0" top="0" bottom="0"/><hp:inMargin left="510" right="510" top="141" bottom="141"/>${lines.join('')}</hp:tbl>`;
}

/** Two faces, plain and bold, and a thin border for tables. */
function header(): string {
  const languages = ['HANGUL', 'LATIN', 'HANJA', 'JAPANESE', 'OTHER', 'SYMBOL', 'USER'];
  const fonts = languages.map(
    (lang) =>
      `<hh:fontface lang="${lang}" fontCnt="1"><hh:font id="0" face="함초롬바탕" type="TTF" isEmbedded="0"/></hh:fontface>`,
  );
  const forAll = (name: string, value: number) =>
    `<hh:${name} ${languages.map((lang) => `${lang.toLowerCase()}="${value}"`).join(' ')}/>`;
  const face = (id: number, height: number, weight: string) =>
    `<hh:charPr id="${id}" height="${height}" textColor="#000000" shadeColor="none" useFontSpace="0" useKerning="0" symMark="NONE" borderFillIDRef="1">${forAll('fontRef', 0)}${forAll('ratio', 100)}${forAll('spacing', 0)}${forAll('relSz', 100)}${forAll('offset', 0)}${weight}</hh:charPr>`;
  const border = (id: number, type: string) =>
    `<hh:borderFill id="${id}" threeD="0" shadow="0" centerLine="NONE" breakCellSeparateLine="0">${['left', 'right', 'top', 'bottom'].map((side) => `<hh:${side}Border type="${type}" width="0.12 mm" color="#000000"/>`).join('')}</hh:borderFill>`;
  return `<hh:head ${namespaces} version="1.4" secCnt="1"><hh:beginNum page="1" footnote="1" endnote="1" pic="1" tbl="1" equation="1"/><hh:refList><hh:fontfaces itemCnt="7">${fonts.join('')}</hh:fontfaces><hh:borderFills itemCnt="2">${border(1, 'NONE')}${border(2, 'SOLID')}</hh:borderFills><hh:charProperties itemCnt="2">${face(0, 1000, '')}${face(1, 1300, '<hh:bold/>')}</hh:charProperties><hh:tabProperties itemCnt="1"><hh:tabPr id="0" autoTabLeft="0" autoTabRight="0"/></hh:tabProperties><hh:paraProperties itemCnt="1"><hh:paraPr id="0" tabPrIDRef="0"><hh:align horizontal="JUSTIFY" vertical="BASELINE"/><hh:lineSpacing type="PERCENT" value="160" unit="HWPUNIT"/></hh:paraPr></hh:paraProperties><hh:styles itemCnt="1"><hh:style id="0" type="PARA" name="바탕글" engName="Normal" paraPrIDRef="0" charPrIDRef="0" nextStyleIDRef="0" langID="1042" lockForm="0"/></hh:styles></hh:refList></hh:head>`;
}
