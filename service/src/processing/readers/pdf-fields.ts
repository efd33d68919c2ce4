import type { PDFPageProxy } from 'pdfjs-dist/legacy/build/pdf.mjs';
import type { TextPart } from '../page-layout/aligned-rows.ts';
import { findLines, type PageLine, type PageStatement } from '../page-layout/page-lines.ts';
import type { Passage } from '../types.ts';
import type { MarkedText } from './pdf-structure.ts';
import { type Direction, mainDirection, turn } from './text-direction.ts';

/** What somebody has typed or ticked in a form, in the coordinates of the page's texts. */
interface Field {
  value: string;
  left: number;
  top: number;
  right: number;
  bottom: number;
  /** A box to tick, whose label mostly follows it. */
  isBox: boolean;
}

/** A text that can name a field. */
interface Label extends TextPart, Pick<PageLine, 'y' | 'height'> {}

type Annotation = Record<string, unknown> & { rect: [number, number, number, number] };

const TICKED = '☑';
/** A label stands at most so many line heights above its field. */
const MAX_LINES_ABOVE = 2.5;

/**
 * Adds the values of the page's form fields behind their labels. Viewers can't mark them, since they are no text of the
 * page, so `onPage` keeps what is: a citation marks the label.
 */
export async function withFields(
  page: PDFPageProxy,
  texts: readonly MarkedText[],
  statements: readonly PageStatement[],
): Promise<(PageStatement & Pick<Passage, 'onPage'>)[]> {
  const fields = fieldsIn(await page.getAnnotations(), mainDirection(texts));
  if (fields.length === 0) return [...statements];
  const labels = findLines(texts).flatMap(({ parts = [], y, height }) =>
    parts.map((part): Label => ({ ...part, y, height })),
  );
  const named = Map.groupBy(fields, (field) => labelOf(field, labels));
  const filled = new Map<PageStatement, { text: string; end: number }>();
  for (const label of labels) {
    const values = named.get(label)?.map(({ value }) => value);
    const statement = values && statementWith(label, statements);
    if (!statement) continue;
    const { text, end } = filled.get(statement) ?? { text: statement.text, end: 0 };
    const start = text.indexOf(label.text, end);
    const before = start < 0 ? text : text.slice(0, start + label.text.length);
    const withValues = [before, ...values].join(' ');
    filled.set(statement, { text: withValues + text.slice(before.length), end: withValues.length });
  }
  return statements.map((statement) => {
    const text = filled.get(statement)?.text;
    return text ? { ...statement, text, onPage: statement.text, isHeading: false } : statement;
  });
}

function statementWith(label: Label, statements: readonly PageStatement[]): PageStatement | undefined {
  const around = statements.filter(({ boxes }) =>
    boxes.some(
      ({ x, y, width }) =>
        Math.abs(y - label.y) < label.height / 2 && label.start > x - 1 && label.start <= x + width,
    ),
  );
  return around.find(({ text }) => text.includes(label.text)) ?? around[0];
}

function fieldsIn(annotations: readonly Annotation[], direction: Direction): Field[] {
  return annotations.flatMap((annotation) => {
    const value = enteredIn(annotation);
    if (!value) return [];
    const [x1, y1, x2, y2] = annotation.rect;
    const [start, end] = [turn(direction, [x1, y1]), turn(direction, [x2, y2])];
    const [left, right] = [Math.min(start[0], end[0]), Math.max(start[0], end[0])];
    const [top, bottom] = [Math.min(start[1], end[1]), Math.max(start[1], end[1])];
    return { value, left, top, right, bottom, isBox: annotation.fieldType === 'Btn' };
  });
}

function enteredIn({ fieldType, fieldValue, password, options, ...button }: Annotation): string {
  if (password) return '';
  if (fieldType === 'Btn') {
    const own = button.checkBox ? button.exportValue : button.radioButton ? button.buttonValue : undefined;
    return own !== undefined && fieldValue === own ? TICKED : '';
  }
  const known = (options ?? []) as { exportValue: string; displayValue: string }[];
  return [fieldValue ?? []]
    .flat()
    .map((value) => known.find(({ exportValue }) => exportValue === value)?.displayValue ?? `${value}`)
    .join(', ')
    .replace(/\s+/g, ' ')
    .trim();
}

/** The text beside a field or, if there is none, right above it. */
function labelOf({ left, top, right, bottom, isBox }: Field, labels: readonly Label[]): Label | undefined {
  const distances = labels.map((label) => {
    const { start, end, y, height } = label;
    const isLevel = y > top && y - height < bottom;
    const aside = Math.max(left - end, isBox ? start - right : Number.NEGATIVE_INFINITY);
    if (isLevel && aside > -height) return { label, distance: aside };
    const above = top - y;
    const isAbove = !isBox && above > -height && above < MAX_LINES_ABOVE * height;
    return { label, distance: isAbove && start < right && end > left ? above + right - left : Number.NaN };
  });
  return distances
    .filter(({ distance }) => !Number.isNaN(distance))
    .sort((one, other) => one.distance - other.distance)[0]?.label;
}
