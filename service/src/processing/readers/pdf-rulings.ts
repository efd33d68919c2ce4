import { OPS, type PDFPageProxy } from 'pdfjs-dist/legacy/build/pdf.mjs';
import type { Ruling } from '../page-layout/ruled-tables.ts';
import { type Direction, turn } from './text-direction.ts';

type Matrix = readonly [number, number, number, number, number, number];
type Point = readonly [number, number];

/** The commands of a path, as pdf.js encodes them, and the number of coordinates of each. */
const MOVE = 0;
const LINE = 1;
const CLOSE = 4;
const lengths = [2, 2, 6, 4, 0];

const strokes = new Set<number>([
  OPS.stroke,
  OPS.closeStroke,
  OPS.fillStroke,
  OPS.eoFillStroke,
  OPS.closeFillStroke,
  OPS.closeEOFillStroke,
]);
const fills = new Set<number>([OPS.fill, OPS.eoFill]);

/** A rectangle has five, since it ends at its first corner. Some programs add another. */
const MAX_CORNERS = 6;
/** Many programs draw lines as filled rectangles, which are at most as thick as this. */
const MAX_THICKNESS = 3;

/** The horizontal and vertical lines that are drawn on a page, in the coordinates of texts with this direction. */
export async function readRulings(page: PDFPageProxy, direction: Direction): Promise<Ruling[]> {
  const { fnArray, argsArray } = await page.getOperatorList();
  const rulings: Ruling[] = [];
  const outer: Matrix[] = [];
  let matrix: Matrix = [1, 0, 0, 1, 0, 0];
  for (const [i, command] of fnArray.entries()) {
    const values = argsArray[i];
    if (command === OPS.save) outer.push(matrix);
    else if (command === OPS.restore || command === OPS.paintFormXObjectEnd) matrix = outer.pop() ?? matrix;
    else if (command === OPS.transform) matrix = multiply(matrix, values);
    else if (command === OPS.paintFormXObjectBegin) {
      outer.push(matrix);
      if (values[0]) matrix = multiply(matrix, values[0]);
    } else if (command === OPS.constructPath) {
      const [paint, [path]] = values as [number, [Record<number, number> | null]];
      if (!path || !(strokes.has(paint) || fills.has(paint))) continue;
      const toPlace = (point: Point) => turn(direction, transform(matrix, point));
      for (const points of linesIn(Object.values(path))) {
        const placed = points.map(toPlace);
        if (strokes.has(paint)) {
          for (const [j, end] of placed.slice(1).entries())
            rulings.push(...between(placed[j] ?? end, end, 1));
        } else if (placed.length >= 4) {
          const [xs, ys] = [placed.map(([x]) => x), placed.map(([, y]) => y)];
          const [start, end] = [Math.min, Math.max].map((most): Point => [most(...xs), most(...ys)]);
          if (start && end) rulings.push(...between(start, end, MAX_THICKNESS));
        }
      }
    }
  }
  return rulings;
}

/** The corners of the lines and rectangles in a path. Leaves out curves and shapes with more corners. */
function linesIn(path: readonly number[]): Point[][] {
  const lines: Point[][] = [];
  for (let i = 0; i < path.length; ) {
    const command = path[i] ?? 0;
    const point: Point = [path[i + 1] ?? 0, path[i + 2] ?? 0];
    const line = lines.at(-1);
    if (command === MOVE) lines.push([point]);
    else if (command === LINE) line?.push(point);
    else if (command === CLOSE && line?.[0]) line.push(line[0]);
    else lines.push([]);
    i += 1 + (lengths[command] ?? 0);
  }
  return lines.filter(({ length }) => length > 1 && length <= MAX_CORNERS);
}

/** The line between two corners, if it is horizontal or vertical. */
function between([x1, y1]: Point, [x2, y2]: Point, thickness: number): Ruling[] {
  const [width, height] = [Math.abs(x2 - x1), Math.abs(y2 - y1)];
  if (Math.min(width, height) > thickness || width === height) return [];
  return width > height
    ? [{ isAcross: true, at: (y1 + y2) / 2, from: Math.min(x1, x2), to: Math.max(x1, x2) }]
    : [{ isAcross: false, at: (x1 + x2) / 2, from: Math.min(y1, y2), to: Math.max(y1, y2) }];
}

function multiply([a, b, c, d, e, f]: Matrix, [g, h, i, j, k, l]: Matrix): Matrix {
  return [a * g + c * h, b * g + d * h, a * i + c * j, b * i + d * j, a * k + c * l + e, b * k + d * l + f];
}

function transform([a, b, c, d, e, f]: Matrix, [x, y]: Point): Point {
  return [a * x + c * y + e, b * x + d * y + f];
}
