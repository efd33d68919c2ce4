import { createRequire } from 'node:module';
import { createCanvas, GlobalFonts } from '@napi-rs/canvas';
import { toNumber, widthOf } from './table.ts';

const MAX_BARS = 20;
const WIDTH = 960;
const BAR = { height: 28, gap: 12 };
const MARGIN = 32;
const LABELS = 280;
const VALUES = 120;
const TITLE = 56;
const font = 'Pretendard';

/** Bars for the first column of numbers, named by the first other column; rejects a table without numbers. */
export function drawChart(title: string, rows: readonly string[][]): Promise<Buffer> {
  const numbersIn = (column: number) => rows.filter((row) => toNumber(row[column]) !== undefined).length;
  const column = Array.from({ length: widthOf(rows) }, (_, i) => i).find(
    (i) => numbersIn(i) > rows.length / 2,
  );
  if (column === undefined) throw new Error('There are no numbers to draw');
  const names = column === 0 ? 1 : 0;
  const bars = rows
    .flatMap((row) => {
      const value = toNumber(row[column]);
      return value === undefined ? [] : [{ name: row[names] ?? '', text: row[column] ?? '', value }];
    })
    .slice(0, MAX_BARS);

  registerFont();
  const canvas = createCanvas(WIDTH, 2 * MARGIN + TITLE + bars.length * (BAR.height + BAR.gap));
  const context = canvas.getContext('2d');
  context.fillStyle = '#ffffff';
  context.fillRect(0, 0, canvas.width, canvas.height);
  context.textBaseline = 'middle';
  context.fillStyle = '#1d1e21';
  context.font = `22px ${font}`;
  context.fillText(title, MARGIN, MARGIN + 12, WIDTH - 2 * MARGIN);
  context.font = `15px ${font}`;
  const longest = Math.max(...bars.map(({ value }) => value), 1);
  const room = WIDTH - 2 * MARGIN - LABELS - VALUES;
  for (const [i, { name, text, value }] of bars.entries()) {
    const top = MARGIN + TITLE + i * (BAR.height + BAR.gap);
    const length = Math.max(1, (value / longest) * room);
    context.fillStyle = '#1d1e21';
    context.fillText(name, MARGIN, top + BAR.height / 2, LABELS - 16);
    context.fillText(text, MARGIN + LABELS + length + 8, top + BAR.height / 2, VALUES - 8);
    context.fillStyle = '#2f5fd0';
    context.fillRect(MARGIN + LABELS, top, length, BAR.height);
  }
  return canvas.encode('png');
}

function registerFont(): void {
  if (GlobalFonts.has(font)) return;
  const path = 'pretendard/dist/public/static/alternative/Pretendard-Regular.ttf';
  GlobalFonts.registerFromPath(createRequire(import.meta.url).resolve(path), font);
}
