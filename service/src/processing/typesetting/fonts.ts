import { existsSync, readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { create, type Font, type GlyphRun } from 'fontkit';

const { resolve } = createRequire(import.meta.url);

/** Of a collection of fonts in one file, the name says which. */
type FontFile = readonly [path: string, name?: string];

const ownFont: FontFile = [resolve('pretendard/dist/public/static/alternative/Pretendard-Regular.ttf')];

/** For signs that it lacks, Chinese ones above all: what systems usually have, and no package of a bearable size. */
const otherFonts: readonly FontFile[] = [
  [resolve('@fontsource/ibm-plex-sans-arabic/files/ibm-plex-sans-arabic-arabic-400-normal.woff')],
  ['/usr/share/fonts/opentype/noto/NotoSansCJK-Regular.ttc', 'NotoSansCJKkr-Regular'],
  ['/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf'],
  ['/System/Library/Fonts/Supplemental/Arial Unicode.ttf'],
  ['C:/Windows/Fonts/malgun.ttf'],
  ['C:/Windows/Fonts/arial.ttf'],
  ['C:/Windows/Fonts/seguisym.ttf'],
];

export interface DocumentFont {
  font: Font;
  has(sign: string): boolean;
}

/** Opened once: taking a font apart costs more than setting a page with it. */
const opened = new Map<FontFile, DocumentFont>();

/** The font of all that it has signs for. */
export function mainFont(): DocumentFont {
  return open(ownFont);
}

/** The one that has this sign, or nothing. */
export function fontWith(sign: string): DocumentFont | undefined {
  const file = [ownFont, ...otherFonts].find((one) => existsSync(one[0]) && open(one).has(sign));
  return file && open(file);
}

function open(file: FontFile): DocumentFont {
  const known = opened.get(file);
  if (known) return known;
  const [path, name] = file;
  const font = create(readFileSync(path), name) as Font;
  const layout = font.layout.bind(font);
  font.layout =
    file === ownFont
      ? // To look for signs that change beside others takes two thirds of the time, and few of its letters do.
        (text) => layout(text, { calt: false, clig: false })
      : (text) => withReadableLigatures(layout(text));
  const signs = new Set(font.characterSet);
  const openedFont = { font, has: (sign: string) => signs.has(sign.codePointAt(0) ?? 0) };
  opened.set(file, openedFont);
  return openedFont;
}

/**
 * Whoever takes text out of a PDF file turns what is read from right to left around, letter by letter. So the letters
 * of a ligature have to come the other way.
 */
function withReadableLigatures(run: GlyphRun): GlyphRun {
  if (run.direction !== 'rtl') return run;
  run.glyphs = run.glyphs.map((glyph) => {
    const codePoints = glyph.codePoints.toReversed();
    return codePoints.length > 1 ? Object.create(glyph, { codePoints: { value: codePoints } }) : glyph;
  });
  return run;
}
