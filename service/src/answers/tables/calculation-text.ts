import { randomUUID } from 'node:crypto';
import type { Citation } from '#shared/service-api/conversations.ts';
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

/** More stretches of cells than that are cited as one, from the first to the last. */
const MAX_STRETCHES = 4;

/** The cells of a column, or whole rows, with one reference for each stretch that stands together. */
function citeCells({ passages }: DocumentTable, rows: readonly number[], column?: number): Citation[] {
  const stretches: number[][] = [];
  for (const row of rows) {
    const last = stretches.at(-1);
    if (last?.at(-1) === row - 1 && isSamePage(passages, row)) last.push(row);
    else stretches.push([row]);
  }
  return (stretches.length > MAX_STRETCHES ? [[...rows]] : stretches).flatMap((stretch) => {
    const cited = stretch.flatMap((row) => passages[row] ?? []);
    const [first, last] = [cited[0], cited.at(-1)];
    const [citation] = first ? cite(first) : [];
    if (!citation || !last) return [];
    const quotes = cited.map(({ passage }) => cellIn(passage, column));
    const range = last.passage.place.kind === 'cell_range' ? last.passage.place.range : undefined;
    return {
      ...citation,
      ref_id: randomUUID(),
      highlight_quotes: quotes.filter((quote) => quote !== undefined).slice(0, MAX_QUOTES),
      ...(citation.text_ranges && {
        text_ranges: cited.flatMap(({ passage }) =>
          passage.place.kind === 'text_range' ? passage.place.range : [],
        ),
      }),
      ...(citation.cell_range &&
        range && {
          cell_range: {
            ...citation.cell_range,
            row_end: range.row_end,
            ...(column !== undefined && { column_start: column + 1, column_end: column + 1 }),
          },
        }),
    };
  });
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
