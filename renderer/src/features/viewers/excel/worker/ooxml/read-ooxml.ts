/*
 * Assembles a workbook snapshot from the unpacked parts of the file. The relations of the workbook
 * tell which part holds the theme, styles, strings and sheets; what all sheets need is read first
 * and then handed to the reader of each sheet, in the order in which the workbook lists them. A
 * missing workbook, relation list or worksheet ends in an error, whereas missing styles, strings
 * or theme only leave their lists empty.
 */
import { strFromU8 } from 'fflate';
import { type WorkbookSnapshot, workbookOf } from '../snapshot.ts';
import { unpackWorkbook, type WorkbookParts } from '../workbook-parts.ts';
import { readCellFormats } from './cell-formats.ts';
import { readSheet } from './read-sheet.ts';
import { readStrings } from './read-strings.ts';
import { attributesAt, elementsAt, isTrue, readXmlTree } from './read-xml.ts';
import { themeColoursIn } from './theme-colours.ts';

/** Reads an Office Open XML workbook with its fonts, fills and borders. */
export function readOoxml(bytes: Uint8Array): WorkbookSnapshot {
  const parts = unpackWorkbook(bytes);
  const workbookXml = parts['xl/workbook.xml'];
  if (!workbookXml) throw new Error('No Office Open XML workbook');
  const workbook = readXmlTree(workbookXml);
  const related = relatedParts(parts);
  const partOf = (type: string) => related.find((part) => part.type === type)?.bytes;

  const [theme, styles, strings] = [partOf('theme'), partOf('styles'), partOf('sharedStrings')];
  const shared = {
    strings: strings ? readStrings(strings) : [],
    formats: styles ? readCellFormats(styles, theme ? themeColoursIn(strFromU8(theme)) : []) : [],
    is1904: isTrue(attributesAt(workbook, 'workbookPr')?.date1904),
  };
  const sheets = elementsAt(workbook, 'sheets/sheet').flatMap(({ attributes }) => {
    const { name = '', sheetId, state = 'visible' } = attributes;
    // Attributes keep their prefix, and the file chooses it, so "r:id" is found by its ending.
    // "sheetId" doesn't match, as it has no colon.
    const relation = Object.entries(attributes).find(([key]) => key.endsWith(':id'))?.[1];
    const part = related.find((part) => part.id === relation);
    // Others hold nothing but a chart.
    if (part?.type !== 'worksheet' || !part.bytes) return [];
    // A sheetId of 3 gives "sheet-2", whatever the position of the sheet, so gaps left by deleted
    // sheets remain.
    const frame = { id: `sheet-${Number(sheetId) - 1}`, name, isHidden: state !== 'visible' };
    return readSheet(part.bytes, frame, shared);
  });
  if (sheets.length === 0) throw new Error('The workbook has no sheets');
  return workbookOf(sheets);
}

interface RelatedPart {
  id: string | undefined;
  /** The last word of its address: "worksheet". */
  type: string | undefined;
  /**
   * Undefined if no unpacked part has this path.
   */
  bytes: Uint8Array | undefined;
}

function relatedParts(parts: WorkbookParts): RelatedPart[] {
  const relations = parts['xl/_rels/workbook.xml.rels'];
  if (!relations) throw new Error('The parts of the workbook are not listed');
  return elementsAt(readXmlTree(relations), 'Relationship').map(({ attributes }) => {
    const { Id: id, Type = '', Target = '' } = attributes;
    // A target is relative to the folder "xl" unless it starts with a slash:
    // "worksheets/sheet1.xml" becomes "xl/worksheets/sheet1.xml", and "/xl/styles.xml" becomes
    // "xl/styles.xml".
    const path = Target.startsWith('/') ? Target.slice(1) : `xl/${Target}`;
    return { id, type: Type.split('/').at(-1), bytes: parts[path] };
  });
}
