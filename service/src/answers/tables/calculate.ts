import { findWords } from '../ranking.ts';
import { findWantedWords, shareOf, vocabularyOf, type WantedWord } from '../wanted-words.ts';
import { type AskedOperation, askedOperation, type Operation } from './operations.ts';
import { isMoney, type Quantity, readQuantity, writeQuantity } from './quantity.ts';

export interface Table {
  /** What it is called, with all names around it that say what it is about. */
  title: string;
  header: readonly string[];
  /** As many cells as the header has; empty ones are ''. */
  rows: readonly (readonly string[])[];
}

export interface Calculation<T extends Table> {
  operation: Operation;
  /** With the unit of its column. */
  value: string;
  table: T;
  /** None where rows are counted. */
  column?: number;
  /** The rows that went into it, by their numbers. */
  rows: number[];
  /** Of these the ones that have the most, or the least. */
  winners: number[];
  /** The values that the question names, by which the rows were chosen. */
  conditions: string[];
  /** Where several rows are of one product, say, and the question asks which of them has the most: its name. */
  group?: string;
  /** How much of the question it meets, from 0 to 1. */
  share: number;
}

/** With less of the question's words met, by weight, it is about something else. */
const MIN_SHARE = 0.6;
const GUESS_SHARE = 0.88;
/** What a table is called is said less exactly than what stands in it. */
const IN_TITLE = 0.9;
/** So well a cell has to match a word that chooses rows by it. */
const VALUE_MATCH = 0.64;
/** So well a header has to match a word that names the column. */
const HEADER_MATCH = 0.5;
/** Columns with more different texts number or describe the rows one by one. */
const MAX_VALUES = 2000;

/** What columns of a kind are called, beside all words that mean the same: the first that is there counts. */
const quantityNames = {
  price: ['가격 price'],
  weight: ['무게 weight'],
  amount: ['수량 quantity'],
  spending: ['지출 spent', '합계 total', '금액 cost amount'],
};

const day = /\d[-./]\d{1,2}[-./]\d|\d월|\b(?:jan|feb|mar|apr|may|jun|jul|aug|sep|oct|nov|dec)/i;
const total = /^(총?합계|총계|소계|총액|계|(grand |sub)?-?total|sum)\b/i;

/**
 * Calculates what a question asks of tables: a sum, an average, the most, the least or a number of rows. Undefined where
 * the question asks for nothing of the kind, no table is about it, or a single row tells it.
 */
export function calculate<T extends Table>(
  question: string,
  tables: readonly T[],
): Calculation<T> | undefined {
  const asked = askedOperation(question);
  if (!asked) return undefined;
  const columns = tables.map(readColumns);
  // A name that only one row has is no more telling than the name of a column.
  const vocabulary = vocabularyOf(
    tables.flatMap(({ title }, i) => [
      title,
      ...(columns[i] ?? []).map(({ name, texts }) => [name, ...texts].join('\n')),
    ]),
  );
  for (const inOtherLanguage of [false, true]) {
    const find = (text: string) => findWantedWords(text, vocabulary, inOtherLanguage);
    const rated = tables
      .map((table, i) => rateTable(asked, find, table, columns[i] ?? []))
      .filter((one) => one !== undefined)
      .sort((a, b) => b.share - a.share);
    const [best] = rated;
    if (best && best.share >= MIN_SHARE) return carryOut(asked.operation, best);
  }
  return undefined;
}

interface Column {
  number: number;
  name: string;
  quantities: (Quantity | undefined)[];
  isNumeric: boolean;
  /** What each row says in it; nothing for numbers. */
  cells: string[];
  /** The different ones of these, by which rows can be chosen. */
  texts: Set<string>;
}

function readColumns({ header, rows }: Table): Column[] {
  return header.map((name, number) => {
    const written = rows.map((row) => row[number] ?? '');
    const quantities = written.map(readQuantity);
    const filled = written.filter(Boolean).length;
    const isNumeric = quantities.filter(Boolean).length > filled * 0.7 && !isNumbering(quantities);
    const cells = isNumeric ? [] : written.map(inWords);
    const texts = new Set(cells.filter(Boolean));
    return { number, name, quantities, isNumeric, cells, texts: texts.size > MAX_VALUES ? new Set() : texts };
  });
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

interface Rated<T extends Table> {
  /** How much of the question it meets. */
  share: number;
  table: T;
  column?: Column;
  /** Its texts are compared, not single rows. */
  groups?: Column;
  rows: number[];
  conditions: string[];
}

function rateTable<T extends Table>(
  { operation, quantity, rest }: AskedOperation,
  find: (text: string) => WantedWord[],
  table: T,
  columns: readonly Column[],
): Rated<T> | undefined {
  const wanted = find(rest);
  if (wanted.length === 0) return undefined;
  // A list of prices doesn't tell what was bought.
  if (quantity === 'spending' && !columns.some(({ cells }) => cells.some((cell) => day.test(cell))))
    return undefined;
  const inTitle = findWords(wanted, table.title);
  const headers = columns.map(({ name }) => {
    const met = findWords(wanted, name);
    // One syllable may be part of any word, but not where it is all that a column is called.
    return wanted.map(({ forms }, i) =>
      forms.some(({ terms: [term], strength }) => strength >= 0.5 && term === name.toLowerCase())
        ? 1
        : (met[i] ?? 0),
    );
  });
  const inHeader = wanted.map((_, i) => Math.max(0, ...headers.map((met) => met[i] ?? 0)));

  // A word that stands in some cells chooses their rows.
  const chosenBy = wanted.map(() => new Map<string, number>());
  // "Aisle 5" names the column that the number stands in.
  const numbering = new Set<Column>();
  for (const [i, { forms }] of wanted.entries()) {
    const number = Number(forms[0]?.terms[0]);
    for (const column of columns) {
      const isNamed = (headers[column.number]?.[i - 1] ?? 0) >= HEADER_MATCH;
      if (!isNamed || !column.quantities.some((quantity) => quantity?.value === number)) continue;
      numbering.add(column);
      chosenBy[i]?.set(`${number}`, 1);
    }
  }
  for (const { texts } of columns) {
    for (const text of texts) {
      for (const [i, met] of findWords(wanted, text).entries()) {
        if (met >= VALUE_MATCH && met > (inTitle[i] ?? 0) && (inHeader[i] ?? 0) < HEADER_MATCH)
          chosenBy[i]?.set(text, met);
      }
    }
  }
  const conditions = chosenBy.map((cells) => {
    const best = Math.max(0, ...cells.values());
    return { best, cells: new Set([...cells].flatMap(([cell, met]) => (met > best - 0.05 ? cell : []))) };
  });
  const meets = (row: number, wanted: ReadonlySet<string>) =>
    columns.some(({ cells }) => wanted.has(cells[row] ?? '')) ||
    [...numbering].some(({ quantities }) => wanted.has(`${quantities[row]?.value}`));
  const rows = table.rows.flatMap((row, i) =>
    !total.test(row.find(Boolean) ?? '') &&
    conditions.every(({ cells }) => cells.size === 0 || meets(i, cells))
      ? i
      : [],
  );

  const met = wanted.map((_, i) =>
    Math.max(inHeader[i] ?? 0, (inTitle[i] ?? 0) * IN_TITLE, conditions[i]?.best ?? 0),
  );
  // A number or a month that stands nowhere would have chosen other rows.
  if (wanted.some(({ forms }, i) => !met[i] && /\d/.test(forms[0]?.terms[0] ?? ''))) return undefined;

  const numeric = columns.filter((column) => column.isNumeric && !numbering.has(column));
  const ofQuantity = (name: keyof typeof quantityNames) =>
    quantityNames[name].map((names) => bestNamed(find(names), numeric)).find(Boolean);
  const isComparing = operation === 'most' || operation === 'least';
  const repeating = columns.filter(({ texts }) => texts.size > 1 && texts.size < rows.length);
  const groups = isComparing && !quantity ? bestNamed(wanted, repeating) : undefined;
  const inCurrency = () => numeric.find(({ quantities }) => quantities.some(isMoney));
  const byDefault = () => {
    if (quantity === 'price' || quantity === 'spending') return ofQuantity(quantity) ?? inCurrency();
    if (quantity) return ofQuantity(quantity);
    if (groups) return ofQuantity('amount');
    if (operation === 'count') return undefined;
    return numeric.length === 1 ? numeric[0] : ofQuantity(isComparing ? 'amount' : 'price');
  };
  const share = shareOf(wanted, met);
  const named = bestNamed(wanted, numeric);
  // Which column is meant is a guess where the question names none, and only good if all else fits.
  const column = named ?? (quantity || groups || share >= GUESS_SHARE ? byDefault() : undefined);
  const isChosen = rows.length < table.rows.length;
  // One row tells by itself, and how many rows there are in all is not what people ask.
  if (rows.length < 2 || (!column && !groups && (operation !== 'count' || !isChosen))) return undefined;
  const [numbered] = numbering;
  const values = conditions.flatMap(({ cells }) => {
    const cell = inCommon([...cells]);
    if (!cell) return [];
    return numbered && !Number.isNaN(Number(cell)) ? `${numbered.name} ${cell}` : cell;
  });
  return { share, table, column, groups, rows, conditions: [...new Set(values)] };
}

/** What the cells say that a word means: the one text, or the month that all of them are days of. */
function inCommon([first = '', ...others]: readonly string[]): string | undefined {
  if (others.length === 0) return first;
  const [month = ''] = /^\d{4}[-./]\s?\d{1,2}[-./]/.exec(first) ?? [];
  return others.every((cell) => cell.startsWith(month)) ? month.slice(0, -1) : undefined;
}

/** The column whose name says most of what is wanted. */
function bestNamed(wanted: readonly WantedWord[], columns: readonly Column[]): Column | undefined {
  const rated = columns.map((column) => {
    const met = findWords(wanted, column.name);
    return { column, best: Math.max(0, ...met), share: shareOf(wanted, met) };
  });
  return rated.filter(({ best }) => best >= HEADER_MATCH).sort((a, b) => b.share - a.share)[0]?.column;
}

function carryOut<T extends Table>(operation: Operation, rated: Rated<T>): Calculation<T> | undefined {
  const { groups, rows, ...others } = rated;
  if (groups) {
    const sums = [...Map.groupBy(rows, (row) => groups.cells[row] ?? '')].flatMap(([group, rows]) => {
      const sum = group && carryOut(rated.column ? 'sum' : 'count', { ...others, rows });
      return sum ? { ...sum, group, size: readQuantity(sum.value)?.value ?? 0 } : [];
    });
    const [first] = sums.sort((a, b) => (operation === 'most' ? b.size - a.size : a.size - b.size));
    return first && { ...first, operation };
  }
  const { column, ...told } = others;
  if (!column) return { ...told, operation, value: `${rows.length}`, rows, winners: [] };
  const filled = rows.flatMap((row) => {
    const quantity = column.quantities[row];
    return quantity ? { row, quantity } : [];
  });
  const [first] = filled;
  // Kilograms and grams don't add up.
  const unit = first?.quantity.after.trim();
  if (!first || filled.some(({ quantity }) => quantity.after.trim() !== unit)) return undefined;
  const values = filled.map(({ quantity }) => quantity.value);
  const sum = values.reduce((all, value) => all + value, 0);
  const results = {
    average: sum / values.length,
    sum,
    count: sum,
    most: values.reduce((a, b) => Math.max(a, b)),
    least: values.reduce((a, b) => Math.min(a, b)),
  };
  const result = results[operation];
  const written = filled.map(({ quantity }) => quantity.decimals);
  const most = written.reduce((a, b) => Math.max(a, b), operation === 'average' ? 2 : 0);
  const decimals = { least: written.reduce((a, b) => Math.min(a, b)), most };
  const isComparing = operation === 'most' || operation === 'least';
  return {
    ...told,
    operation: operation === 'count' ? 'sum' : operation,
    value: writeQuantity(result, first.quantity, decimals),
    column: column.number,
    rows: filled.map(({ row }) => row),
    winners: isComparing ? filled.flatMap(({ row, quantity }) => (quantity.value === result ? row : [])) : [],
  };
}
