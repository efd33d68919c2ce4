import type { Citation, CitedPlace } from '#shared/service-api/conversations.ts';
import { asMarkdown, cite, languageOf } from '../answer-text.ts';
import type { AnswerPart, Question } from '../types.ts';
import type { Calculation } from './calculate.ts';
import type { DocumentTable } from './tables-in.ts';

interface Said {
  value: string;
  column: string;
  /** How many rows went into it, and which: '' for all. */
  rows: string;
  which: string;
  winner: string;
}

const texts = {
  ko: {
    which: (conditions: string[]) => `${conditions.map((value) => `'${value}'`).join(', ')}에 해당하는 `,
    average: ({ which, rows, column, value }: Said) =>
      `${which}${rows}개 행의 '${column}' 평균은 **${value}**입니다.`,
    sum: ({ which, rows, column, value }: Said) =>
      `${which}${rows}개 행의 '${column}' 합계는 **${value}**입니다.`,
    most: ({ which, rows, column, winner, value }: Said) =>
      `${which}${rows}개 행 가운데 '${column}' 값이 가장 큰 것은 **${winner}**(${value})입니다.`,
    least: ({ which, rows, column, winner, value }: Said) =>
      `${which}${rows}개 행 가운데 '${column}' 값이 가장 작은 것은 **${winner}**(${value})입니다.`,
    count: ({ which, value }: Said) => `${which}행은 **${value}**개입니다.`,
    group: ({ winner, column, value, rows }: Said) =>
      `**${winner}**입니다: ${rows}개 행${column && `의 '${column}' 합계가 ${value}`}입니다.`,
  },
  en: {
    which: (conditions: string[]) => ` with ${conditions.map((value) => `“${value}”`).join(' and ')}`,
    average: ({ which, rows, column, value }: Said) =>
      `The average of “${column}” in ${rows} rows${which} is **${value}**.`,
    sum: ({ which, rows, column, value }: Said) =>
      `“${column}” adds up to **${value}** in ${rows} rows${which}.`,
    most: ({ which, rows, column, winner, value }: Said) =>
      `**${winner}** has the highest “${column}” of ${rows} rows${which}: ${value}.`,
    least: ({ which, rows, column, winner, value }: Said) =>
      `**${winner}** has the lowest “${column}” of ${rows} rows${which}: ${value}.`,
    count: ({ which, value }: Said) => `There are **${value}** rows${which}.`,
    group: ({ winner, column, value, rows }: Said) =>
      `It is **${winner}**, with ${rows} rows${column && ` in which “${column}” adds up to ${value}`}.`,
  },
};

/** So many rows that share a place are quoted below the sentence. */
const MAX_WINNERS = 3;

/** Says what was calculated, with the cells that it comes from. */
export function* writeCalculation(
  question: Question,
  { operation, value, table, column, rows, winners, conditions, group }: Calculation<DocumentTable>,
): Generator<AnswerPart> {
  const text = texts[languageOf(question)];
  const cells = citeCells(table, rows, column);
  const quoted = winners.slice(0, MAX_WINNERS).flatMap((row) => table.passages[row] ?? []);
  const citations = [...cells, ...quoted.flatMap(cite)];
  const reference = (i: number) => `[${i + 1}](cite:${citations[i]?.ref_id})`;
  const said: Said = {
    value: asMarkdown(value),
    column: asMarkdown(table.header[column ?? -1] ?? ''),
    rows: rows.length.toLocaleString('en'),
    which: conditions.length > 0 ? text.which(conditions.map(asMarkdown)) : '',
    winner: winners
      .slice(0, MAX_WINNERS)
      .map((row) => asMarkdown(nameOf(table, row)))
      .join(' / '),
  };
  yield {
    type: 'calculation',
    operation,
    value,
    conditions,
    rows: rows.length,
    ...(column !== undefined && {
      column: table.header[column],
      cells: rows.map((row) => table.rows[row]?.[column] ?? ''),
    }),
  };
  yield { type: 'citations', citations };
  const told = group ? text.group({ ...said, winner: asMarkdown(group) }) : text[operation](said);
  const sentence = `${told} ${cells.map((_, i) => reference(i)).join(' ')}`;
  const quotes = quoted.map(
    ({ passage }, i) => `> ${asMarkdown(passage.text)} ${reference(cells.length + i)}`,
  );
  yield { type: 'text', text: [sentence, ...quotes].join('\n\n') };
}

/** What a row is about stands in its first names; a row of nothing but numbers is known by the first of them. */
function nameOf({ rows }: DocumentTable, row: number): string {
  const cells = (rows[row] ?? []).filter(Boolean);
  const names = cells.filter((cell) => /^\P{Nd}*\p{L}/u.test(cell));
  return names.length > 0 ? names.slice(0, 2).join(', ') : (cells[0] ?? '');
}

/** More stretches of cells than that are cited as one place, from the first to the last. */
const MAX_PLACES = 20;

/** The cells of a column, or whole rows: each stretch of rows that stand together is a place of its own. */
function citeCells({ passages }: DocumentTable, rows: readonly number[], column?: number): Citation[] {
  const stretches: number[][] = [];
  for (const row of rows) {
    const last = stretches.at(-1);
    if (last?.at(-1) === row - 1 && isSamePage(passages, row)) last.push(row);
    else stretches.push([row]);
  }
  const places = (stretches.length > MAX_PLACES ? [[...rows]] : stretches).map((stretch) =>
    placeOf(
      stretch.flatMap((row) => passages[row] ?? []),
      column,
    ),
  );
  const first = passages[rows[0] ?? -1];
  const [citation] = first ? cite(first) : [];
  return citation ? [{ ...citation, ...places[0], ...(places.length > 1 && { places }) }] : [];
}

function placeOf(rows: DocumentTable['passages'], column?: number): CitedPlace {
  const places = rows.map(({ passage }) => passage.place);
  const cells = places.flatMap((place) => (place.kind === 'cell_range' ? place.range : []));
  const texts = places.flatMap((place) => (place.kind === 'text_range' ? place.range : []));
  const [first, last] = [cells[0], cells.at(-1)];
  return {
    page_number: rows[0]?.passage.pageNumber ?? 1,
    highlight_quotes: rows.flatMap(({ passage }) => cellIn(passage, column) ?? []).slice(0, MAX_QUOTES),
    highlight_regions: places.flatMap((place) => (place.kind === 'image_region' ? place.regions : [])),
    ...(texts.length > 0 && { text_ranges: texts }),
    ...(first &&
      last && {
        cell_range: {
          ...first,
          row_end: last.row_end,
          ...(column !== undefined && { column_start: column + 1, column_end: column + 1 }),
        },
      }),
  };
}

/** The range says which cells are meant; some of them are enough to read. */
const MAX_QUOTES = 100;

function isSamePage(passages: DocumentTable['passages'], row: number): boolean {
  return passages[row]?.passage.pageNumber === passages[row - 1]?.passage.pageNumber;
}

function cellIn({ quotes = [], columns }: DocumentTable['passages'][number]['passage'], column?: number) {
  if (column === undefined) return quotes[0];
  return quotes[columns ? columns.indexOf(column) : column];
}
