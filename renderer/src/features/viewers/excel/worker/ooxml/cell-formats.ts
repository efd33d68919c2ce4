/*
 * Builds, from the style part of a workbook, one entry for each cell format, which a cell finds by
 * its index. Fonts, fills and borders are first translated into lists of partial styles; each
 * format then merges the ones it points to with its own alignment. Number patterns come from the
 * file or else from the built-in table, and they also decide whether numbers of this format are
 * dates.
 */
import { SSF } from '@e965/xlsx';
import type { CellStyle, Colour } from '../snapshot.ts';
import {
  attributesAt,
  elementsAt,
  isTrue,
  readXmlTree,
  type XmlAttributes,
  type XmlElement,
} from './read-xml.ts';
import { tinted } from './theme-colours.ts';

/** The looks of all cells that name the same format. They share its styles, which keeps large sheets light. */
export interface CellFormat {
  /**
   * Numbers of such a format are turned into date texts by the sheet reader, which then uses the
   * style for texts.
   */
  isDate: boolean;
  /**
   * Undefined if the format sets nothing that is kept.
   */
  ofTexts: CellStyle | undefined;
  /** With the way in which numbers are written. */
  ofNumbers: CellStyle | undefined;
}

const HORIZONTAL: Partial<Record<string, CellStyle['ht']>> = { left: 1, center: 2, right: 3 };
/**
 * The file says "center" where the styles of ExcelJS say "middle".
 */
const VERTICAL: Partial<Record<string, CellStyle['vt']>> = { top: 1, center: 2, bottom: 3 };
const LINES: Partial<Record<string, number>> = {
  thin: 1,
  medium: 2,
  thick: 3,
  dotted: 4,
  dashed: 5,
  double: 6,
};

/** The formats of a workbook, by the numbers that its cells name. */
export function readCellFormats(
  stylesXml: Uint8Array,
  themeColours: readonly (string | undefined)[],
): CellFormat[] {
  const sheet = readXmlTree(stylesXml);
  // Formats refer to fonts, fills and borders by position, so these lists must keep an entry even
  // for those that translate to nothing.
  const fonts = elementsAt(sheet, 'fonts/font').map(fontOf);
  const fills = elementsAt(sheet, 'fills/fill').map(fillOf);
  const borders = elementsAt(sheet, 'borders/border').map(bordersOf);
  const patterns = new Map(
    elementsAt(sheet, 'numFmts/numFmt').map(({ attributes }) => [attributes.numFmtId, attributes.formatCode]),
  );
  return elementsAt(sheet, 'cellXfs/xf').map((format) => {
    const { fontId = 0, fillId = 0, borderId = 0, numFmtId = '0' } = format.attributes;
    // The four parts set different keys, so none overwrites another. An index outside its list
    // spreads undefined, which adds nothing.
    const style: CellStyle = {
      ...fonts[Number(fontId)],
      ...fills[Number(fillId)],
      ...borders[Number(borderId)],
      ...alignmentOf(attributesAt(format, 'alignment')),
    };
    // The keys of the map are the ids as written, hence strings; the built-in table counts in
    // numbers. A pattern of the file wins over a built-in one with the same id.
    const pattern = patterns.get(numFmtId) ?? builtInPattern(Number(numFmtId));
    // With "General" both kinds of cells get the very same style object.
    const numberStyle = pattern === 'General' ? style : { ...style, n: { pattern } };
    return { isDate: SSF.is_date(pattern), ofTexts: unlessEmpty(style), ofNumbers: unlessEmpty(numberStyle) };
  });

  function fontOf(font: XmlElement): CellStyle {
    // The mere presence of an element switches it on: <b/> is bold, while <b val="0"/> and <u
    // val="none"/> are not.
    const has = (name: string) => {
      const attributes = attributesAt(font, name);
      return attributes && !/^(0|false|none)$/.test(attributes.val ?? '');
    };
    const name = attributesAt(font, 'name')?.val;
    // Without a size this is NaN, which is falsy and so leaves the key out.
    const size = Number(attributesAt(font, 'sz')?.val);
    const colour = colourOf(attributesAt(font, 'color'));
    return {
      ...(name && { ff: name }),
      ...(size && { fs: size }),
      ...(has('b') && { bl: 1 }),
      ...(has('i') && { it: 1 }),
      ...(has('u') && { ul: { s: 1 } }),
      ...(has('strike') && { st: { s: 1 } }),
      ...(colour && { cl: colour }),
    };
  }

  function fillOf(fill: XmlElement): CellStyle {
    const colour = colourOf(attributesAt(fill, 'patternFill/fgColor'));
    return colour && attributesAt(fill, 'patternFill')?.patternType !== 'none' ? { bg: colour } : {};
  }

  function bordersOf(border: XmlElement): CellStyle {
    // Sides are keyed by their first letter, "top" by "t". Other children, such as diagonals, are
    // left out.
    const lines = border.children.flatMap((side) => {
      const { style } = side.attributes;
      const name = /^(top|bottom|left|right)$/.test(side.name) && side.name[0];
      if (!name || !style || style === 'none') return [];
      const colour = colourOf(attributesAt(side, 'color')) ?? { rgb: '#000000' };
      return [[name, { s: LINES[style] ?? 1, cl: colour }]];
    });
    return lines.length > 0 ? { bd: Object.fromEntries(lines) } : {};
  }

  function colourOf({ rgb, theme, tint }: XmlAttributes = {}): Colour | undefined {
    if (rgb) return { rgb: `#${rgb.length === 8 ? rgb.slice(2) : rgb}` };
    const themed = theme === undefined ? undefined : themeColours[Number(theme)];
    return themed === undefined ? undefined : { rgb: `#${tinted(themed, Number(tint ?? 0))}` };
  }
}

function alignmentOf({ horizontal = '', vertical = '', wrapText }: XmlAttributes = {}): CellStyle {
  const [ht, vt] = [HORIZONTAL[horizontal], VERTICAL[vertical]];
  return {
    ...(ht && { ht }),
    ...(vt && { vt }),
    ...(isTrue(wrapText) && { tb: 3 }),
  };
}

/** The built-in formats, which workbooks only name by number. Date formats that depend on the language look like the default one. */
function builtInPattern(id: number): string {
  const patterns: Partial<Record<number, string>> = SSF.get_table();
  // For example, id 30 takes the pattern of id 14.
  const isLocalDate = (id >= 27 && id <= 36) || (id >= 50 && id <= 58);
  return patterns[isLocalDate ? 14 : id] ?? 'General';
}

function unlessEmpty(style: CellStyle): CellStyle | undefined {
  return Object.keys(style).length > 0 ? style : undefined;
}
