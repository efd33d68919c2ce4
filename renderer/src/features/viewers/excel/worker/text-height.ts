import type { CellStyle } from './snapshot.ts';

/** What the grid leaves free beside and below a text. */
const SIDES = 4;
const BOTTOM = 2;

/** Where a line may end: behind blanks and hyphens, and beside Korean, Chinese and Japanese signs. */
const END_OF_WORD = /[\s\-\u1100-\uffdc]/;
const WORD_OF_ITS_OWN = /[\u1100-\uffdc]/;

interface Font {
  lineHeight: number;
  widthOf(sign: string): number;
}

const fonts = new Map<CellStyle, Font | undefined>();

/** How high a cell must be to show all of a text, which is set like the grid does it. */
export function heightOfText(text: string, style: CellStyle, cellWidth: number): number {
  if (!fonts.has(style)) fonts.set(style, measureFont(style));
  const font = fonts.get(style);
  if (!font) return 0;
  const lines = style.tb ? countLines(text, cellWidth - SIDES, font) : 1;
  return Math.ceil(lines * font.lineHeight + BOTTOM);
}

/** Undefined where no canvas is available. */
function measureFont({ ff = 'Arial', fs = 11, bl, it }: CellStyle): Font | undefined {
  const context = globalThis.OffscreenCanvas && new OffscreenCanvas(1, 1).getContext('2d');
  if (!context) return undefined;
  context.font = `${it ? 'italic' : 'normal'} ${bl ? 'bold' : 'normal'} ${fs}pt "${ff}"`;
  const { fontBoundingBoxAscent, fontBoundingBoxDescent } = context.measureText('A');
  const widths = new Map<string, number>();
  return {
    lineHeight: fontBoundingBoxAscent + fontBoundingBoxDescent,
    widthOf(sign) {
      const width = widths.get(sign) ?? context.measureText(sign).width;
      widths.set(sign, width);
      return width;
    },
  };
}

function countLines(text: string, width: number, { widthOf }: Font): number {
  let lines = 1;
  let line = 0;
  let word = 0;
  for (const sign of text) {
    if (sign === '\n') {
      lines++;
      line = 0;
      word = 0;
      continue;
    }
    if (WORD_OF_ITS_OWN.test(sign)) word = 0;
    const advance = widthOf(sign);
    if (line > 0 && line + advance > width) {
      lines++;
      // A word that does not fit goes to the next line, unless it is longer than one.
      line = word < line ? word : 0;
      word = line;
    }
    line += advance;
    word = END_OF_WORD.test(sign) ? 0 : word + advance;
  }
  return lines;
}
