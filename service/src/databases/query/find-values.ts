import { isHangul } from '../../answers/language/terms.ts';
import type { WantedWord } from '../../answers/wanted-words.ts';
import type { DatabaseSession } from '../database-session.ts';
import { nameOf } from '../structure/fields.ts';
import type { Column, Table } from '../structure/structure.ts';
import { Composer, quoted, quotedTable } from './compose.ts';

/** Texts of a column that contain words of the question. */
export interface FoundValues {
  column: Column;
  values: string[];
  /** Whether some were left out. */
  isCut: boolean;
}

export type ValuesByTable = ReadonlyMap<Table, readonly FoundValues[]>;

/** In characters. Longer texts are descriptions, and not used as conditions. */
const MAX_LENGTH = 200;
/** The most texts of each column, those with most of the words first. */
export const MAX_VALUES = 200;
const MAX_COLUMNS = 30;

/** Columns with more different texts are searched only if they contain names, and only for the exact words. */
const MANY_TEXTS = 100_000;

/** Finds texts in the table that contain words of the question in any form. Undefined if it takes too long. */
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
    // Filters first, since `distinct` takes most of the time.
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
 * The columns whose most common texts contain words of the question. This only reads the database's statistics, which is
 * fast for tables of any size, but misses less common texts.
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

/** The columns with very many different texts, according to the database's statistics. */
async function findLarge(session: DatabaseSession, { id, schema, name }: Table): Promise<Set<string>> {
  // A negative `n_distinct` is a share of the rows. Compares equal types only: for others, users of the database could have
  // defined operators that would run here.
  const sql = `
    select attname::text as name from pg_stats, (select reltuples from pg_class where oid = $3) size
    where schemaname = $1 and tablename = $2
      and case when n_distinct < real '0' then -n_distinct * reltuples else n_distinct end > real '${MANY_TEXTS}'`;
  const rows = await session.tryQuery<{ name: string }>(sql, [schema, name, id]);
  return new Set(rows?.map((row) => row.name));
}

/** Patterns for texts that contain the word. "온도%센서" also finds "온도 센서". */
export function patternsOf(word: WantedWord | undefined): string[] {
  const patterns = (word?.forms ?? []).flatMap(({ terms }) => {
    const [term = ''] = terms;
    // The last letter of a stem may differ from that of the word.
    const parts = isHangul(term) ? piecesOf(terms) : [term.replace(/(?<=...)[ie]$/, '')];
    return parts.join('').length > 1 ? `%${parts.map(escaped).join('%')}%` : [];
  });
  return [...new Set(patterns)];
}

/** Every second of the overlapping pairs of syllables, and the last one. */
function piecesOf(pairs: readonly string[]): string[] {
  const last = pairs.length - 1;
  return pairs.flatMap((pair, i) => (i % 2 === 0 ? pair : i === last ? pair.slice(-1) : []));
}

function escaped(text: string): string {
  return text.replace(/[\\%_]/g, '\\$&');
}
