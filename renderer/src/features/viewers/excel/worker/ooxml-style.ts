/*
 * Turns the styles that ExcelJS hands over into the compact cell styles of a snapshot. A caller
 * passes a style object and whether its cell holds a number; the result comes from one of two
 * caches or is put together from font, fill, alignment and borders. Colours, also those of
 * borders, end up as "#" with hex digits, looked up in the theme colours where a style names only
 * an index.
 */
import type { Alignment, Border, Color, Style } from 'exceljs';
import type { CellStyle, Colour } from './snapshot.ts';
import { tinted } from './theme-colours.ts';

const HORIZONTAL = { left: 1, center: 2, right: 3 } as const;
const VERTICAL = { top: 1, middle: 2, bottom: 3 } as const;
const LINES: Partial<Record<string, number>> = {
  thin: 1,
  medium: 2,
  thick: 3,
  dotted: 4,
  dashed: 5,
  double: 6,
};

/** Translates the styles of a workbook. Cells that share a style go on sharing it, which keeps large sheets light. */
export class StyleTranslator {
  readonly #themeColours: readonly (string | undefined)[];
  /**
   * Both maps are keyed by the identity of the style object, not by its contents. They are apart
   * since one object can serve numbers and texts, and only numbers get a pattern.
   */
  readonly #ofNumbers = new Map<Partial<Style>, CellStyle | undefined>();
  readonly #ofOthers = new Map<Partial<Style>, CellStyle | undefined>();

  constructor(themeColours: readonly (string | undefined)[]) {
    this.#themeColours = themeColours;
  }

  translate(style: Partial<Style>, isNumber: boolean): CellStyle | undefined {
    // Every plain cell has an empty one of its own.
    if (Object.keys(style).length === 0) return undefined;
    const known = isNumber ? this.#ofNumbers : this.#ofOthers;
    // Asks with has(), since undefined is a valid result that is remembered too.
    if (!known.has(style)) known.set(style, this.#translate(style, isNumber));
    return known.get(style);
  }

  #translate({ font, fill, alignment, border, numFmt }: Partial<Style>, isNumber: boolean) {
    const background = fill?.type === 'pattern' ? this.#colour(fill.fgColor) : undefined;
    const colour = this.#colour(font?.color);
    const borders = this.#borders(border);
    // A falsy part spreads to nothing, so its key is absent rather than undefined. The count of
    // keys below relies on that.
    const style: CellStyle = {
      ...(font?.name && { ff: font.name }),
      ...(font?.size && { fs: font.size }),
      ...(font?.bold && { bl: 1 }),
      ...(font?.italic && { it: 1 }),
      ...(font?.underline && font.underline !== 'none' && { ul: { s: 1 } }),
      ...(font?.strike && { st: { s: 1 } }),
      ...(colour && { cl: colour }),
      ...(background && { bg: background }),
      ...alignmentOf(alignment),
      ...(borders && { bd: borders }),
      ...(isNumber && numFmt && numFmt !== 'General' && { n: { pattern: numFmt } }),
    };
    return Object.keys(style).length > 0 ? style : undefined;
  }

  #borders(border: Style['border'] | undefined): CellStyle['bd'] {
    const borders: CellStyle['bd'] = {};
    for (const side of ['top', 'bottom', 'left', 'right'] as const) {
      const line: Partial<Border> | undefined = border?.[side];
      if (!line?.style) continue;
      const name = side[0] as 't' | 'b' | 'l' | 'r';
      // Line styles that the table lacks, such as "hair", become thin ones, and a line without a
      // usable colour is black.
      borders[name] = { s: LINES[line.style] ?? 1, cl: this.#colour(line.color) ?? { rgb: '#000000' } };
    }
    return Object.keys(borders).length > 0 ? borders : undefined;
  }

  #colour(colour: (Partial<Color> & { tint?: number }) | undefined): Colour | undefined {
    // Eight digits begin with the opacity, which is dropped: "FFFF0000" becomes "#FF0000".
    if (colour?.argb) return { rgb: `#${colour.argb.length === 8 ? colour.argb.slice(2) : colour.argb}` };
    const themed = colour?.theme === undefined ? undefined : this.#themeColours[colour.theme];
    return themed === undefined ? undefined : { rgb: `#${tinted(themed, colour?.tint)}` };
  }
}

function alignmentOf(alignment: Partial<Alignment> | undefined): CellStyle {
  const horizontal = HORIZONTAL[alignment?.horizontal as keyof typeof HORIZONTAL];
  const vertical = VERTICAL[alignment?.vertical as keyof typeof VERTICAL];
  return {
    ...(horizontal && { ht: horizontal }),
    ...(vertical && { vt: vertical }),
    ...(alignment?.wrapText && { tb: 3 }),
  };
}
