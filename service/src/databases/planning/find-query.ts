import { findWords } from '../../answers/ranking.ts';
import { shareOf, vocabularyOf, type WantedWord } from '../../answers/wanted-words.ts';
import type { DatabaseSession } from '../database-session.ts';
import { findNamedRows } from '../query/find-named-rows.ts';
import { type FoundValues, findLikelyColumns, findValues } from '../query/find-values.ts';
import type { Query } from '../query/query.ts';
import type { Request } from '../request/read-request.ts';
import { placesFrom } from '../structure/fields.ts';
import type { Structure, Table } from '../structure/structure.ts';
import { wordsOf } from '../structure/wording.ts';
import { VALUE_MATCH } from './choose-conditions.ts';
import { nameIndexOf } from './name-index.ts';
import { bestOf, matchNames, NAMED, nameTable, wantedIn } from './named-table.ts';
import { type FoundTexts, planQuery } from './plan-query.ts';

/** The most tables for which a query is planned. */
const MAX_TABLES = 6;
/** The most tables that are searched for texts of the question. */
const MAX_SEARCHED = 20;
/** The least share of the question's words that a calculation has to match, by weight. */
const MIN_SHARE = 0.6;
/** The same for a list of rows, which contain words of a question more often by chance. */
const MIN_ROWS_SHARE = 0.7;

/** Tables whose names match words of the question. */
export interface RatedTables {
  /** The best match first. */
  tables: Table[];
  /** The share of the question that the first one matches, from 0 to 1. */
  share: number;
}

export function findTables(structure: Structure, request: Request): RatedTables {
  const { vocabulary, namesWith } = nameIndexOf(structure);
  const wanted = wantedIn(request.rest, vocabulary);
  const met = new Map(
    [...namesWith(wanted)].map(([table, names]) => [table, matchNames([...names], wanted)]),
  );
  const rated = [...met].map(([table, own]) => {
    const around = placesFrom(structure, table).flatMap((place) => [met.get(place.table) ?? []]);
    const best = bestOf(around, wanted).map((one) => (one >= NAMED ? one : 0));
    return { table, share: shareOf(wanted, best), own: shareOf(wanted, own) };
  });
  const best = rated.filter(({ share }) => share > 0).sort((a, b) => b.share - a.share || b.own - a.own);
  return { tables: best.slice(0, MAX_TABLES).map(({ table }) => table), share: best[0]?.share ?? 0 };
}

/** For questions that match no table or column: the tables with rows whose names match. */
export async function findTablesByRows(
  session: DatabaseSession,
  structure: Structure,
  request: Request,
): Promise<Table[]> {
  const wanted = wantedIn(request.rest, nameIndexOf(structure).vocabulary);
  const named = await findNamedRows(session, structure, wanted);
  // Words such as "cafés" may be a value that many rows share instead of a name.
  const tables =
    named.length > 0
      ? named
      : [...(await findLikelyColumns(session, [...structure.values()], wanted)).keys()];
  return tables.slice(0, MAX_TABLES);
}

/** Finds the best query for the question. Undefined if none matches well enough. */
export async function findQuery(
  session: DatabaseSession,
  structure: Structure,
  tables: readonly Table[],
  request: Request,
): Promise<Query | undefined> {
  const places = tables.flatMap((table) => placesFrom(structure, table));
  const nearest = places.sort((a, b) => a.path.length - b.path.length).map(({ table }) => table);
  const around = [...new Set([...tables.slice(0, 1), ...nearest])].slice(0, MAX_SEARCHED);
  const names = around.map((table) => [table, ...table.columns].map(wordsOf));
  const wanted = wantedIn(request.rest, vocabularyOf(names.flat()));
  const found = await searchTables(session, structure, around, wanted);
  const texts = [...found.values.values()].flatMap((all) => all.map(({ values }) => values.join('\n')));
  const weighed = wantedIn(request.rest, vocabularyOf([...names.flat(), ...texts]));
  const queries = tables.flatMap(
    (table) => planQuery(nameTable(structure, table, weighed), request, found) ?? [],
  );
  return queries.filter((query) => isAnswer(query, request)).sort((a, b) => b.share - a.share)[0];
}

/** Searches the tables, the best one first, for texts with those words that match no table or column name. */
async function searchTables(
  session: DatabaseSession,
  structure: Structure,
  tables: readonly Table[],
  wanted: readonly WantedWord[],
): Promise<FoundTexts> {
  const [likeliest] = tables;
  const reached = likeliest ? placesFrom(structure, likeliest).map(({ table }) => table) : [];
  const named = bestOf(
    reached.map((table) => matchNames([table, ...table.columns], wanted)),
    wanted,
  );
  let open = wanted.filter((_, i) => (named[i] ?? 0) < NAMED);
  const values = new Map<Table, FoundValues[]>();
  const unsearched = new Set<Table>();
  const search = async (table: Table, columns = table.columns) => {
    const found = await findValues(session, { ...table, columns }, open);
    if (!found) unsearched.add(table);
    values.set(table, [...(values.get(table) ?? []), ...(found ?? [])]);
    return (word: WantedWord) => !found?.some(({ values }) => holds(values, word));
  };
  // Words that are found in likely columns or in the best table are not searched for in the others.
  const likely = await findLikelyColumns(session, reached, open);
  let rest = open;
  for (const [table, columns] of likely) rest = rest.filter(await search(table, columns));
  open = rest;
  for (const table of tables) {
    const isOpen = await search(table);
    if (table === likeliest) open = open.filter(isOpen);
  }
  return { values, unsearched };
}

function holds(texts: readonly string[], word: WantedWord): boolean {
  return texts.some((text) => findWords([word], text).some((met) => met >= VALUE_MATCH));
}

function isAnswer({ operation, conditions, share }: Query, { isList, isLatest }: Request): boolean {
  if (operation !== 'rows') return share >= MIN_SHARE;
  return share >= MIN_ROWS_SHARE && (conditions.length > 0 || isList || isLatest);
}
