import bidiFactory from 'bidi-js';
import { LineBreaker } from 'linebreak';
import { type DocumentFont, fontWith, mainFont } from './fonts.ts';

type Pdf = PDFKit.PDFDocument;

const bidi = bidiFactory();

/** A stretch of text in one font and one direction. */
interface Run {
  text: string;
  font: DocumentFont;
  /** Odd where it is read from right to left. */
  level: number;
}

export interface TextPlace {
  x: number;
  width: number;
  fontSize: number;
  lineGap: number;
}

/** Whether a text has signs that the main font lacks. The library sets it in no other, and from left to right. */
export function isMixed(text: string): boolean {
  const { has } = mainFont();
  for (const sign of text) if (!has(sign) && !/[\s\u200b]/.test(sign)) return true;
  return false;
}

export function heightOfMixedText(pdf: Pdf, text: string, { width, lineGap }: TextPlace): number {
  return breakLines(pdf, text, width).length * (pdf.currentLineHeight(true) + lineGap);
}

/** Sets a text from where the document has got to, on as many pages as it takes. */
export function setMixedText(pdf: Pdf, text: string, { x, width, fontSize, lineGap }: TextPlace): void {
  const { ascent, unitsPerEm } = mainFont().font;
  const height = pdf.currentLineHeight(true) + lineGap;
  const isFromRight = (bidi.getEmbeddingLevels(text).paragraphs[0]?.level ?? 0) % 2 === 1;
  for (const line of breakLines(pdf, text, width)) {
    if (pdf.y + height > pdf.page.maxY()) pdf.addPage();
    const top = pdf.y;
    const baseline = top + (ascent / unitsPerEm) * fontSize;
    const runs = runsOf(line, isFromRight ? 'rtl' : 'ltr');
    const positions = new Map<Run, number>();
    let left = isFromRight ? x + width - widthOfRuns(pdf, runs) : x;
    for (const run of inVisualOrder(runs)) {
      positions.set(run, left);
      left += widthOfRuns(pdf, [run]);
    }
    // As they are read, so that a passage is found that goes over several of them.
    for (const run of runs) {
      setFont(pdf, run.font);
      const position = positions.get(run) ?? x;
      pdf.text(run.text, position, baseline, { lineBreak: false, baseline: 'alphabetic', features: [] });
    }
    setFont(pdf, mainFont());
    pdf.x = x;
    pdf.y = top + height;
  }
}

function breakLines(pdf: Pdf, text: string, width: number): string[] {
  const lines = [''];
  let lineWidth = 0;
  for (const { substring: piece } of new LineBreaker(text)) {
    const pieceWidth = widthOfRuns(pdf, runsOf(piece));
    if (lineWidth > 0 && lineWidth + pieceWidth > width) {
      lines.push('');
      lineWidth = 0;
    }
    lines.push(lines.pop() + piece);
    lineWidth += pieceWidth;
  }
  return lines;
}

function widthOfRuns(pdf: Pdf, runs: readonly Run[]): number {
  const widths = runs.map(({ text, font }) => {
    setFont(pdf, font);
    return pdf.widthOfString(text, { features: [] });
  });
  setFont(pdf, mainFont());
  return widths.reduce((sum, width) => sum + width, 0);
}

function runsOf(text: string, direction?: 'ltr' | 'rtl'): Run[] {
  const { levels } = bidi.getEmbeddingLevels(text, direction);
  const runs: Run[] = [];
  let index = 0;
  for (const sign of text) {
    const level = levels[index] ?? 0;
    index += sign.length;
    const last = runs.at(-1);
    // Blanks and punctuation stay with the letters before them.
    const font = last && !/[\p{L}\p{N}]/u.test(sign) && last.font.has(sign) ? last.font : fontWith(sign);
    const shown = (level % 2 === 1 && bidi.getMirroredCharacter(sign)) || sign;
    if (last?.level === level && (!font || font === last.font)) last.text += shown;
    else runs.push({ text: shown, font: font ?? mainFont(), level });
  }
  // A font turns letters around by itself, but not a run of brackets and blanks.
  const isTurned = ({ text, level }: Run) => level % 2 === 0 || /\p{L}/u.test(text);
  return runs.map((run) => (isTurned(run) ? run : { ...run, text: [...run.text].reverse().join('') }));
}

/** From left to right: what is read the other way is turned around, and within it what is not. */
function inVisualOrder(logical: readonly Run[]): Run[] {
  const runs = [...logical];
  const highest = Math.max(0, ...runs.map(({ level }) => level));
  for (let level = highest; level > 0; level--) {
    for (let start = 0; start < runs.length; start++) {
      let end = start;
      while ((runs[end]?.level ?? 0) >= level) end++;
      runs.splice(start, end - start, ...runs.slice(start, end).reverse());
      start = end;
    }
  }
  return runs;
}

/** By its name the document knows a font that it holds already. */
function setFont(pdf: Pdf, { font }: DocumentFont): void {
  pdf.font(font as unknown as string, font.postscriptName ?? '');
}
