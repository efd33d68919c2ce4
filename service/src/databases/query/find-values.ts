import { isHangul } from '../../answers/language/terms.ts';
import type { WantedWord } from '../../answers/wanted-words.ts';
import type { DatabaseSession } from '../database-session.ts';
import { nameOf } from '../structure/fields.ts';
import type { Column, Table } from '../structure/structure.ts';
import { Composer, quoted, quotedTable } from './compose.ts';

/** Texts of a column that hold words of the question. */
export interface FoundValues {
  column: Column;
  values: string[];
  /** Whether there are more of them. */
  isCut: boolean;
}

export type ValuesByTable = ReadonlyMap<Table, readonly FoundValues[]>;

/** Longer texts describe something, and choose no rows. */
const MAX_LENGTH = 200;
/** Of each column the texts with the most of the words are looked at. */
export const MAX_VALUES = 200;
const MAX_COLUMNS = 30;

/** With more different texts a column is only searched for names, and for the very words of the question. */
const MANY_TEXTS = 100_000;

/** Finds which texts in the table hold words of the question, in whatever form; undefined where that takes too long. */
export async function findValues(
  session: DatabaseSession,
  table: Table,
  wanted: readonly WantedWord[],
): Promise<FoundValues[] | undefined> {
  const words = wanted.map((word) => patternsOf(word)).filter((patterns) => patterns.length > 0);
  const texts = table.columns.filter(({ kind }) => kind === 'text').slice(0, MAX_COLUMNS);
  if (texts.length === 0 || words.length === 0) return [];
  const large = await findLarge(session, table);
  const name = nameOf(table);
  const columns = texts.filter((column) => !large.has(column.name) || column === name || column.isKey);
  const composer = new Composer(table);
  const matches = words.map((patterns) => `(value ilike any (${composer.bind(patterns)}::text[]))::int`);
  const asSaid = words.flatMap(([first]) => first ?? []);
  const selects = columns.map((column, i) => {
    const value = `${quoted(column.name)}::text`;
    // Most of the time goes into telling different texts apart.
    const isLarge = large.has(column.name);
    const chosen = isLarge ? ` where ${value} ilike any (${composer.bind(asSaid)}::text[])` : '';
    return `
      (select ${i} as place, value from (
        select value, ${matches.join(' + ')} as words
        from (select distinct ${value} as value from ${quotedTable(table)}${chosen}) texts
        where length(value) <= ${MAX_LENGTH}
      ) rated where words > 0 order by words desc, value limit ${MAX_VALUES + 1})`;
  });
  const sql = selects.join(' union all ');
  const rows = await session.tryQuery<{ place: string; value: string }>(sql, composer.values);
  if (!rows) return undefined;
  const found = Map.groupBy(rows, ({ place }) => place);
  return [...found].flatMap(([place, rows]) => {
    const column = columns[Number(place)];
    const values = rows.slice(0, MAX_VALUES).map(({ value }) => value);
    return column ? [{ column, values, isCut: rows.length > MAX_VALUES }] : [];
  });
}

/**
 * The columns whose most common texts hold words of the question. The database keeps those texts in its statistics, where
 * they are found at once, however large the tables are; less common ones are missing.
 */
export async function findLikelyColumns(
  session: DatabaseSession,
  tables: readonly Table[],
  wanted: readonly WantedWord[],
): Promise<Map<Table, Column[]>> {
  const patterns = wanted.flatMap((word) => patternsOf(word));
  const sql = `
    select schemaname::text as schema, tablename::text as name, attname::text as column from pg_stats
    where schemaname::text = any ($1::text[]) and tablename::text = any ($2::text[]) and exists (
      select from pg_catalog.unnest(most_common_vals::text::text[]) value where value ilike any ($3::text[]))`;
  const names = [tables.map(({ schema }) => schema), tables.map(({ name }) => name)];
  const rows =
    patterns.length > 0 &&
    (await session.tryQuery<{ schema: string; name: string; column: string }>(sql, [...names, patterns]));
  const found = new Set((rows || []).map((row) => `${quotedTable(row)}.${quoted(row.column)}`));
  return new Map(
    tables.flatMap((table) => {
      const columns = table.columns.filter(({ name }) => found.has(`${quotedTable(table)}.${quoted(name)}`));
      return columns.length > 0 ? [[table, columns]] : [];
    }),
  );
}

/** The columns of the table with very many different texts, as far as the database has counted. */
async function findLarge(session: DatabaseSession, { id, schema, name }: Table): Promise<Set<string>> {
  // Below zero it is the share of the rows. Numbers have its very type: for others anybody could have made operators.
  const sql = `
    select attname::text as name from pg_stats, (select reltuples from pg_class where oid = $3) size
    where schemaname = $1 and tablename = $2
      and case when n_distinct < real '0' then -n_distinct * reltuples else n_distinct end > real '${MANY_TEXTS}'`;
  const rows = await session.tryQuery<{ name: string }>(sql, [schema, name, id]);
  return new Set(rows?.map((row) => row.name));
}

/** What a text holds that holds the word: "온도%센서" for "온도센서", since some write it apart. */
export function patternsOf(word: WantedWord | undefined): string[] {
  const patterns = (word?.forms ?? []).flatMap(({ terms }) => {
    const [term = ''] = terms;
    // Stems end in letters that the word itself may not have.
    const parts = isHangul(term) ? piecesOf(terms) : [term.replace(/(?<=...)[ie]$/, '')];
    return parts.join('').length > 1 ? `%${parts.map(escaped).join('%')}%` : [];
  });
  return [...new Set(patterns)];
}

/** The pairs of syllables overlap: every second one is enough, with the last. */
function piecesOf(pairs: readonly string[]): string[] {
  const last = pairs.length - 1;
  return pairs.flatMap((pair, i) => (i % 2 === 0 ? pair : i === last ? pair.slice(-1) : []));
}

function escaped(text: string): string {
  return text.replace(/[\\%_]/g, '\\$&');
}
