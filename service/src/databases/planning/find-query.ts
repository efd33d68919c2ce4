import { shareOf, vocabularyOf, type WantedWord } from '../../answers/wanted-words.ts';
import type { DatabaseSession } from '../database-session.ts';
import { type FoundValues, findValues } from '../query/find-values.ts';
import type { Query } from '../query/query.ts';
import type { Request } from '../request/read-request.ts';
import { placesFrom } from '../structure/fields.ts';
import type { Structure, Table } from '../structure/structure.ts';
import { wordsOf } from '../structure/wording.ts';
import { bestOf, NAMED, nameTable, wantedIn } from './named-table.ts';
import { planQuery } from './plan-query.ts';

/** So many tables are looked at closely. */
const MAX_TABLES = 6;
/** With less of the question's words met, by weight, it is about something else. */
const MIN_SHARE = 0.6;
/** Rows that only happen to hold the words answer nothing. */
const MIN_ROWS_SHARE = 0.7;

/** Tables whose names say something of the question. */
export interface RatedTables {
  /** The most telling first. */
  tables: Table[];
  /** How much of the question the first of them says, from 0 to 1. */
  share: number;
}

export function findTables(structure: Structure, request: Request): RatedTables {
  const names = [...structure.values()].flatMap((table) => [table, ...table.columns].map(wordsOf));
  const wanted = wantedIn(request.rest, vocabularyOf(names));
  const rated = [...structure.values()].map((table) => {
    const met = namesIn(structure, table, wanted).map((one) => (one >= NAMED ? one : 0));
    return { table, share: shareOf(wanted, met) };
  });
  const best = rated.filter(({ share }) => share > 0).sort((a, b) => b.share - a.share);
  return { tables: best.slice(0, MAX_TABLES).map(({ table }) => table), share: best[0]?.share ?? 0 };
}

/** How well the names around a table meet each word. */
function namesIn(structure: Structure, table: Table, wanted: readonly WantedWord[]): number[] {
  const { places, fields } = nameTable(structure, table, wanted);
  return bestOf(
    [...places, ...fields].map(({ met }) => met),
    wanted,
  );
}

/** Finds the query that answers the question; undefined where these tables don't. */
export async function findQuery(
  session: DatabaseSession,
  structure: Structure,
  tables: readonly Table[],
  request: Request,
): Promise<Query | undefined> {
  const around = new Set(tables.flatMap((table) => placesFrom(structure, table).map((place) => place.table)));
  const names = [...around].map((table) => [table, ...table.columns].map(wordsOf));
  const wanted = wantedIn(request.rest, vocabularyOf(names.flat()));
  const [likeliest] = tables;
  const named = likeliest ? namesIn(structure, likeliest, wanted) : [];
  // What names say already chooses no rows.
  const open = wanted.filter((_, i) => (named[i] ?? 0) < NAMED);
  const values = new Map<Table, FoundValues[]>();
  for (const table of around) values.set(table, await findValues(session, table, open));
  const texts = [...values.values()].flatMap((found) => found.map((one) => one.values.join('\n')));
  const weighed = wantedIn(request.rest, vocabularyOf([...names.flat(), ...texts]));
  const queries = tables.flatMap(
    (table) => planQuery(nameTable(structure, table, weighed), request, values) ?? [],
  );
  return queries.filter((query) => isAnswer(query, request)).sort((a, b) => b.share - a.share)[0];
}

function isAnswer({ operation, conditions, share }: Query, { isList, isLatest }: Request): boolean {
  if (operation !== 'rows') return share >= MIN_SHARE;
  return share >= MIN_ROWS_SHARE && (conditions.length > 0 || isList || isLatest);
}
