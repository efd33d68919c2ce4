import type { WantedWord } from '../../answers/wanted-words.ts';
import type { DatabaseSession } from '../database-session.ts';
import { nameOf } from '../structure/fields.ts';
import type { Column, Structure, Table } from '../structure/structure.ts';
import { Composer, quoted, quotedTable } from './compose.ts';
import { patternsOf } from './find-values.ts';

/** The most tables to search, and the most rows in total. Small tables come first, since they contain most names. */
const MAX_TABLES = 60;
const MAX_ROWS = 2_000_000;
/** The least share of the question's words that a name has to contain. */
const MIN_WORDS = 0.5;

interface Named {
  table: Table;
  /** The columns with names or codes. */
  columns: Column[];
}

/** The tables with the row whose name or code contains most of the words. */
export async function findNamedRows(
  session: DatabaseSession,
  structure: Structure,
  wanted: readonly WantedWord[],
): Promise<Table[]> {
  const words = wanted.map((word) => patternsOf(word)).filter((patterns) => patterns.length > 0);
  if (words.length === 0) return [];
  const named = [...structure.values()].flatMap((table): Named[] => {
    const name = nameOf(table);
    const columns = table.columns.filter(
      (column) => column.kind === 'text' && (column === name || column.isKey),
    );
    return columns.length > 0 ? [{ table, columns }] : [];
  });
  return search(session, await findSmall(session, named), words);
}

async function search(
  session: DatabaseSession,
  tables: readonly Named[],
  words: readonly string[][],
): Promise<Table[]> {
  const [first] = tables;
  if (!first) return [];
  const composer = new Composer(first.table);
  const met = words
    .map((patterns) => `(name ilike any (${composer.bind(patterns)}::text[]))::int`)
    .join(' + ');
  const selects = tables.map(({ table, columns }, i) => {
    const texts = columns.map(({ name }) => `${quoted(name)}::text`).join(', ');
    return `
      select ${i} as place, max(${met}) as words
      from (select pg_catalog.concat_ws(' ', ${texts}) as name from ${quotedTable(table)}) names`;
  });
  const fewest = Math.ceil(MIN_WORDS * words.length);
  const sql = `select place::text, words::text from (${selects.join(' union all ')}) found where words >= ${fewest}`;
  const rows = await session.tryQuery<{ place: string; words: string }>(sql, composer.values);
  const most = Math.max(0, ...(rows ?? []).map((row) => Number(row.words)));
  return (rows ?? []).flatMap((row) =>
    Number(row.words) === most ? (tables[Number(row.place)]?.table ?? []) : [],
  );
}

/**
 * The smallest tables within the limits. Views may be slow, so they are left out, unless the account has access to nothing
 * else.
 */
async function findSmall(session: DatabaseSession, named: readonly Named[]): Promise<Named[]> {
  // Compares equal types only: for others, users of the database could have defined operators that would run here.
  const sql = `
    select id::text, "isReal"::text from (
      select oid::int8 as id, relkind in ('r', 'p', 'm') as "isReal",
        sum(greatest(reltuples, 0)) over (order by reltuples, oid) as total
      from pg_class where oid::int8 = any ($1::int8[])
    ) sized where total <= real '${MAX_ROWS}' order by "isReal" desc, total limit ${MAX_TABLES}`;
  const ids = named.map(({ table }) => table.id);
  const small = (await session.tryQuery<{ id: string; isReal: string }>(sql, [ids])) ?? [];
  const best = small.filter(({ isReal }) => isReal === small[0]?.isReal);
  const byId = new Map(named.map((one) => [`${one.table.id}`, one]));
  return best.flatMap(({ id }) => byId.get(id) ?? []);
}
