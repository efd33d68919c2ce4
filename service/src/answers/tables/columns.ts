import { isMoney, type Quantity, readQuantity } from './quantity.ts';

export interface Table {
  /** What it is called, with all names around it that say what it is about. */
  title: string;
  header: readonly string[];
  /** As many cells as the header has; empty ones are ''. */
  rows: readonly (readonly string[])[];
}

export interface Column {
  number: number;
  name: string;
  quantities: (Quantity | undefined)[];
  isNumeric: boolean;
  /** What each row says in it; nothing for numbers. */
  cells: string[];
  /** The different ones of these, by which rows can be chosen. */
  texts: Set<string>;
  /** As "2026-03-02", where the column tells when something was. */
  days?: (string | undefined)[];
}

/** Columns with more different texts number or describe the rows one by one. */
const MAX_VALUES = 2000;
/** A cell may be empty, or say something else, and the column is still of one kind. */
const MOSTLY = 0.7;

export function readColumns({ header, rows }: Table): Column[] {
  return header.map((name, number) => {
    const written = rows.map((row) => row[number] ?? '');
    const quantities = written.map(readQuantity);
    const filled = written.filter(Boolean).length;
    const isNumeric = quantities.filter(Boolean).length > filled * MOSTLY && !isNumbering(quantities);
    const cells = isNumeric ? [] : written.map(inWords);
    const texts = new Set(cells.filter(Boolean));
    const days = isNumeric ? [] : written.map(readDay);
    return {
      number,
      name,
      quantities,
      isNumeric,
      cells,
      texts: texts.size > MAX_VALUES ? new Set() : texts,
      ...(days.filter(Boolean).length > filled * MOSTLY && { days }),
    };
  });
}

export function isInMoney({ quantities }: Column): boolean {
  return quantities.some(isMoney);
}

/** 1, 2, 3 and so on say which row it is, and are no amounts. */
function isNumbering(quantities: readonly (Quantity | undefined)[]): boolean {
  const values = quantities.flatMap((quantity) => quantity?.value ?? []);
  return values.length > 2 && values.every((value, i) => i === 0 || value === (values[i - 1] ?? 0) + 1);
}

const months = Array.from({ length: 12 }, (_, month) =>
  new Intl.DateTimeFormat('en', { month: 'long', timeZone: 'UTC' }).format(Date.UTC(2000, month)),
);

/** A date is asked for by the name of its month, and a time by its hour. */
function inWords(cell: string): string {
  const [, hour, minute] = /^(\d{1,2}):(\d{2})$/.exec(cell) ?? [];
  if (hour) return `${cell} ${Number(hour)}시 ${minute === '00' ? '' : `${Number(minute)}분`}`.trim();
  const [, year, month] = /^(\d{4})[-./]\s?(\d{1,2})[-./]\s?\d{1,2}/.exec(cell) ?? [];
  return month ? `${cell} ${year}년 ${Number(month)}월 ${months[Number(month) - 1]}` : cell;
}

function readDay(cell: string): string | undefined {
  const parts = /^(\d{4})[-./]\s?(\d{1,2})[-./]\s?(\d{1,2})(?!\d)/.exec(cell);
  return parts
    ?.slice(1)
    .map((part) => part.padStart(2, '0'))
    .join('-');
}
