import type { LanguageCode } from '#shared/i18n/language.ts';
import { asMarkdown, fromMarkdown } from '../../answers/answer-text.ts';
import { sentences } from '../../answers/tables/sentences.ts';
import type { Condition, Result } from '../query/query.ts';
import type { Field } from '../structure/fields.ts';
import type { Column } from '../structure/structure.ts';
import { fieldLabel, labelOf } from './labels.ts';
import { periodText } from './period-text.ts';

/** The most rows that an answer shows. */
const MAX_ROWS = { calculated: 5, listed: 10, grouped: 12 };
/** In characters. */
const MAX_CELL = 60;
/** The most names in a list within a sentence. */
const MAX_NAMES = 3;

const texts = {
  ko: {
    mixed: (column: string) => `'${column}'은 단위가 서로 달라 따로 보여 드립니다.`,
    nothing: (which: string, table: string) => `${which}행은 '${table}'에 없습니다.`,
    distinct: (which: string, column: string, value: string, rows: string) =>
      `'${column}': ${which}${rows}개 행에 서로 다른 것이 **${value}**개 있습니다.`,
    one: (column: string, value: string) => `'${column}': **${value}**`,
    source: (database: string, table: string) => `데이터베이스 **${database}**의 '${table}'`,
    shown: (shown: string, all: string) => `, ${all}개 중 ${shown}개`,
    rows: '행 수',
    times: { day: '날짜', month: '월', year: '연도' },
  },
  en: {
    mixed: (column: string) => `“${column}” comes in different units, which don’t add up:`,
    nothing: (which: string, table: string) => `“${table}” has no rows${which}.`,
    distinct: (which: string, column: string, value: string, rows: string) =>
      `“${column}”: **${value}** different ones in ${rows} rows${which}.`,
    one: (column: string, value: string) => `“${column}” is **${value}**.`,
    source: (database: string, table: string) => `From “${table}” in the database **${database}**`,
    shown: (shown: string, all: string) => `, ${shown} of ${all}`,
    rows: 'rows',
    times: { day: 'day', month: 'month', year: 'year' },
  },
} satisfies Record<LanguageCode, unknown>;

/** Writes the answer: a sentence with the result, and a table of the rows behind it. */
export function writeResult(database: string, result: Result, language: LanguageCode): string {
  const { query, total } = result;
  const text = texts[language];
  const table = asMarkdown(labelOf(query.table, language));
  if (total === 0) return text.nothing(whichOf(result, language), table);
  const { header, rows, all, isAmount } = tableOf(result, language);
  const cut = rows.length < all ? text.shown(count(rows.length), count(all)) : '';
  const line = (cells: readonly string[]) => `| ${cells.join(' | ')} |`;
  const sides = line(isAmount.map((one) => (one ? '--:' : '---')));
  return [
    sentenceFor(result, language),
    `${text.source(asMarkdown(database), table)}${cut}:`,
    [line(header), sides, ...rows.map(line)].join('\n'),
  ]
    .filter(Boolean)
    .join('\n\n');
}

/** A row of the table in an answer. */
export interface ListedRow {
  /** The name of the row. If that is a number, with the name of the table. */
  name: string;
  /** Markdown of a table with this row only. */
  text: string;
}

/** Parses the rows of an answer by `writeResult`. Undefined if it has no table. */
export function listedRows(answer: string): ListedRow[] | undefined {
  const paragraphs = answer.split('\n\n');
  const place = paragraphs.findIndex((paragraph) => /^(?:From “|데이터베이스 \*\*).*:$/.test(paragraph));
  const [header, sides, ...rows] = paragraphs[place + 1]?.split('\n') ?? [];
  if (place < 0 || !sides) return undefined;
  const source = (paragraphs[place] ?? '').replace(/, \d[^:]*:$/, ':');
  const [, table = ''] = /[“'](.*)[”']/.exec(source) ?? [];
  return rows.map((row) => {
    const [, written = ''] = /^\| (.*?) \|/.exec(row) ?? [];
    const name = fromMarkdown(written);
    return {
      name: /\p{L}/u.test(name) ? name : `${fromMarkdown(table)} ${name}`,
      text: [source, [header, sides, row].join('\n')].join('\n\n'),
    };
  });
}

function sentenceFor(result: Result, language: LanguageCode): string {
  const { query, total, value, unit, rows } = result;
  const { operation, measure, grouping, distinct, fields, place } = query;
  const text = texts[language];
  const which = whichOf(result, language);
  const column = measure ? asMarkdown(labelOf(measure, language)) : '';
  const told = { which, column, rows: count(total), value: inUnit(number(value), unit), winner: '' };
  // A single row needs no sentence.
  if (operation === 'rows')
    return which && total > 1 ? sentences[language].count({ ...told, value: told.rows }) : '';
  if (grouping && measure && value === null) return text.mixed(column);
  if (distinct)
    return text.distinct(which, asMarkdown(labelOfCounted(distinct, language)), told.value, told.rows);
  const isComparing = operation === 'most' || operation === 'least';
  const compared = grouping
    ? 1
    : fields.findIndex((field) => field.path.length === 0 && field.column === measure);
  // Rows with the same amount share a rank, and the next amount has the next rank.
  const [best] = rows.filter((row, i) => row[compared] !== rows[i - 1]?.[compared]).slice((place ?? 1) - 1);
  if (isComparing && !best) return '';
  if (grouping && isComparing) {
    const [, sum, size] = best ?? [];
    const winners = rows.filter((row) => row[1] === sum).map(([name]) => cell(name));
    return sentences[language].group({
      ...told,
      winner: together(winners),
      value: inUnit(number(sum), unit),
      rows: number(size),
    });
  }
  if (total === 1 && measure) return text.one(column, told.value);
  if (!isComparing) return sentences[language][operation](told);
  const amount = best?.[compared];
  const winners = rows.filter((row) => row[compared] === amount).map(([name]) => cell(name));
  const reached = place ? inUnit(number(amount), unit) : told.value;
  return sentences[language][operation]({ ...told, value: reached, winner: together(winners), place });
}

/** The label of what is counted: for the key of a referenced table, the name of that table. */
function labelOfCounted([field]: readonly Field[], language: LanguageCode): string {
  if (!field) return '';
  const isElsewhere = field.path.length > 0 && field.column.isKey;
  return isElsewhere ? labelOf(field.table, language) : fieldLabel(field, language);
}

function inUnit(value: string, unit: string | null | undefined): string {
  return unit ? `${value} ${cell(unit)}` : value;
}

function together(names: readonly string[]): string {
  const all = [...new Set(names)];
  return [...all.slice(0, MAX_NAMES), ...(all.length > MAX_NAMES ? ['…'] : [])].join(' / ');
}

/** The conditions in words; '' if there are none. */
function whichOf({ query, periods }: Result, language: LanguageCode): string {
  const said = (condition: Condition): string[] => {
    const column = fieldLabel(condition.field, language);
    switch (condition.kind) {
      case 'values':
        return [`${condition.isExcluded ? '≠ ' : ''}${together(condition.values)}`];
      case 'patterns':
        return condition.words.map(([pattern = '']) => pattern.replaceAll('%', ''));
      case 'number':
        return [`${column} ${condition.sign} ${number(`${condition.value}`)}`];
      case 'limit':
        return [`${column} ≤ ${fieldLabel(condition.limit, language)}`];
      case 'period':
        return [periodText(periods.get(condition) ?? {}, language)];
    }
  };
  const conditions = query.conditions.flatMap(said).map(asMarkdown);
  return conditions.length > 0 ? sentences[language].which(conditions) : '';
}

function tableOf({ query, total, groups, rows }: Result, language: LanguageCode) {
  const { grouping, measure, fields, operation, count: wanted, place = 0 } = query;
  if (grouping && groups !== undefined) {
    const name =
      grouping.kind === 'time' ? texts[language].times[grouping.unit] : fieldLabel(grouping.field, language);
    const header = [name, ...(measure ? [labelOf(measure, language)] : []), texts[language].rows];
    const shown = rows
      .slice(0, Math.max(place, wanted ?? MAX_ROWS.grouped))
      .map(([name, value, size]) => [cell(name), ...(measure ? [number(value)] : []), number(size)]);
    return {
      header: header.map(asMarkdown),
      rows: shown,
      all: groups,
      isAmount: header.map((_, i) => i > 0),
    };
  }
  const usual = operation === 'rows' ? MAX_ROWS.listed : MAX_ROWS.calculated;
  const most = Math.max(place, wanted ?? usual);
  return {
    header: fields.map((field) => asMarkdown(fieldLabel(field, language))),
    rows: rows
      .slice(0, most)
      .map((row) => row.map((one, i) => (isAmount(fields[i]?.column) ? number(one) : cell(one)))),
    all: total,
    isAmount: fields.map(({ column }) => isAmount(column)),
  };
}

/** Keys and years are written without thousands separators. */
function isAmount(column?: Column): boolean {
  return (
    column?.kind === 'number' && !column.isKey && !/year|연도|년도/i.test(`${column.name} ${column.comment}`)
  );
}

function cell(text: string | null | undefined): string {
  const whole = text ?? '';
  // Leaves out the seconds.
  const short = whole
    .replace(/^(\d{4}-\d\d-\d\d)( \d\d:\d\d)?(:\d\d(\.\d+)?)?([+-]\d\d(:\d\d)?)?$/, '$1$2')
    .replace(/ 00:00$/, '');
  return asMarkdown(short.length > MAX_CELL ? `${short.slice(0, MAX_CELL)}…` : short);
}

/** Formats a number without rounding, also one that JavaScript can't represent. */
function number(text: string | null | undefined): string {
  const [, sign, whole, decimals = ''] = /^(-?)(\d+)(\.\d+)?$/.exec(text ?? '') ?? [];
  if (whole === undefined) return cell(text);
  return `${sign}${whole.replace(/\B(?=(\d{3})+$)/g, ',')}${decimals}`;
}

function count(value: number): string {
  return number(`${value}`);
}
