import type { Region } from '../../service-api/conversations.ts';
import type { PieceRange } from './find-quotes.ts';
import { joinLines } from './join-lines.ts';

/** A piece of text as a PDF puts it on its page. */
interface TextItem {
  str: string;
  transform: readonly number[];
  width: number;
  fontName: string;
}

type FontStyles = Record<string, { ascent: number; descent: number; fontFamily: string }>;

interface PageViewport {
  width: number;
  height: number;
  convertToViewportPoint(x: number, y: number): readonly number[];
}

export type MeasureText = (text: string, fontFamily: string) => number;

/** Where stretches of a page's text lie on the page as it is first shown, as fractions of it. */
export function regionsOf(
  ranges: readonly PieceRange[],
  items: readonly TextItem[],
  styles: FontStyles,
  viewport: PageViewport,
  measure: MeasureText,
): Region[] {
  const regions = ranges.flatMap(({ piece, start, end }) => {
    const item = items[piece];
    if (!item) return [];
    const { ascent = 0.8, descent = -0.2, fontFamily = 'sans-serif' } = styles[item.fontName] ?? {};
    const total = measure(item.str, fontFamily) || 1;
    const shareOf = (position: number) => measure(item.str.slice(0, position), fontFamily) / total;
    return [place(item, shareOf(start), shareOf(end), ascent || 0.8, descent || -0.2, viewport)];
  });
  return joinLines(regions);
}

function place(
  { transform, width }: TextItem,
  from: number,
  to: number,
  ascent: number,
  descent: number,
  viewport: PageViewport,
): Region {
  const [a = 0, b = 0, c = 0, d = 0, x = 0, y = 0] = transform;
  const along = Math.hypot(a, b) || 1;
  const corners = [from, to].flatMap((share) =>
    [ascent, descent].map((height) =>
      viewport.convertToViewportPoint(
        x + (a / along) * width * share + c * height,
        y + (b / along) * width * share + d * height,
      ),
    ),
  );
  const xs = corners.map(([cornerX]) => (cornerX as number) / viewport.width);
  const ys = corners.map(([, cornerY]) => (cornerY as number) / viewport.height);
  const [left, top] = [Math.min(...xs), Math.min(...ys)];
  return { x: left, y: top, width: Math.max(...xs) - left, height: Math.max(...ys) - top };
}
