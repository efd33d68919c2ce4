/*
 * Builds the query for one candidate table from a request that has already been read. One
 * conditions array runs through planQuery: exclude flips an entry in it, then the period and the
 * comparison are appended, and its fields later lead the columns to show. Recognition is kept as
 * scores indexed by the position of a word in the question, and a word counts as recognised from
 * NAMED up. An exclusion, period, comparison or name without a counterpart in the table leads to
 * undefined, not to a query that ignores it.
 */
import { questionWords } from '../../answers/language/question-words.ts';
import { isHangul } from '../../answers/language/terms.ts';
import { findWords } from '../../answers/ranking.ts';
import { shareOf, vocabularyOf } from '../../answers/wanted-words.ts';
import { type Field, nameOf } from '../structure/fields.ts';
import type { Table } from '../structure/structure.ts';
import { chooseConditions } from './choose-conditions.ts';
import { amountsOf, bestByWords, chooseOperation } from './choose-operation.ts';
import type { FoundValues } from './find-values.ts';
import { bestNamed, bestOf, type Met, NAMED, type NamedTable, wantedIn } from './named-table.ts';
import type { Condition, Query } from './query.ts';
import type { Request } from './read-request.ts';

/** So many columns can be read beside a document. */
const MAX_FIELDS = 5;

/** Turns a question into a query of one table; undefined where that can't be what it is about. */
export function planQuery(
  named: NamedTable,
  request: Request,
  values: ReadonlyMap<Table, readonly FoundValues[]>,
): Query | undefined {
  const { table, wanted, title, places, fields } = named;
  const chosen = chooseConditions(named, values, request);
  if (!chosen) return undefined;
  const { conditions, met } = chosen;
  if (request.excluded && !exclude(conditions, request.excluded)) return undefined;
  const isTitle = (word: number) => (title[word] ?? 0) >= NAMED;
  const isValue = (word: number) => (met[word] ?? 0) >= NAMED;

  const isPlace = (word: number) => places.some(({ met }) => (met[word] ?? 0) >= NAMED);
  const dates = fields.filter(({ column }) => column.kind === 'date');
  // A date column that the question names wins, leaving aside words that already name a place.
  // Otherwise bookkeeping dates come last: of created_at and ordered_on, ordered_on is taken, and
  // created_at only if there is no other.
  const date =
    bestNamed(dates, wanted, (word) => !isPlace(word)) ??
    dates.find(({ column }) => !/creat|updat|modif/i.test(column.name)) ??
    dates[0];
  // Without a date column the period can't be applied, and the result would silently cover all
  // time.
  if (request.period) {
    if (!date) return undefined;
    conditions.push({ kind: 'period', field: date, period: request.period });
  }
  const asked = chooseOperation(named, request, date, isValue);
  if (!asked) return undefined;
  if (request.comparison) {
    // Tried from the surest to the vaguest: the column being measured, an amount whose name fits a
    // word better than the title does, then anything like a price, then a quantity. So "over
    // 5,000" alone is compared with a price before a quantity.
    const compared =
      fields.find(({ column }) => column === asked.measure) ??
      bestNamed(amountsOf(named), wanted, (word, { met }) => (met[word] ?? 0) > (title[word] ?? 0)) ??
      bestByWords(amountsOf(named), '금액 가격 amount price') ??
      bestByWords(amountsOf(named), '수량 quantity');
    if (!compared) return undefined;
    conditions.push({ kind: 'number', field: compared, ...request.comparison });
  }

  // Words that name the table or a value in a condition don't ask for a column, so they must not
  // bring one into the result.
  const isAsked = (word: number) => !isTitle(word) && !isValue(word);
  const isTold = ({ met }: { met: Met }) => met.some((one, word) => one >= NAMED && isAsked(word));
  const names = places.flatMap((place) => {
    const column = isTold(place) && nameOf(place.table);
    return column ? { ...place, column } : [];
  });
  const told = [...names, ...fields.filter((field) => !field.column.isKey && isTold(field))];
  // Merges the scores of conditions, places and fields, so that a word counts as understood if any
  // of them recognised it. Both the check for names and the share rely on this.
  const allMet = bestOf([met, ...places.map((one) => one.met), ...fields.map((one) => one.met)], wanted);
  if (leavesOutName(request, allMet)) return undefined;
  return {
    table,
    conditions,
    ...asked,
    fields: chooseFields(named, [
      ...conditions.map(({ field }) => field),
      ...(date ? [date] : []),
      ...fields.filter(({ path, column }) => path.length === 0 && column === asked.measure),
      ...told,
    ]),
    date,
    count: request.count,
    share: shareOf(wanted, allMet),
  };
}

/** Whether it names something that the table knows nothing of: without that, the result would be of everything. */
function leavesOutName({ rest, said }: Request, met: Met): boolean {
  // A capital counts only after an earlier word, since the first word of a question has one
  // anyway: "Did Juniper order filters?" gives just "juniper". Without a match the set is empty.
  const names = new Set(
    said.match(/(?<=\S\s+["'“‘]?)\p{Lu}[\p{L}\p{N}]*/gu)?.map((name) => name.toLowerCase()),
  );
  return questionWords(rest).some(({ text, stem }, word) => {
    // Korean verbs differ from their stems.
    const isName = isHangul(text) ? text.length > 1 && text === stem : names.has(text);
    // Scores are looked up by position, so the words of rest must be in the same order as those
    // that met was made from.
    return isName && (met[word] ?? 0) < NAMED;
  });
}

/** Turns around the condition that the question doesn't want to be met, if there is one. */
function exclude(conditions: readonly Condition[], excluded: string): boolean {
  const wanted = wantedIn(excluded, vocabularyOf([excluded]));
  const meant = conditions.find(
    (one) =>
      one.kind === 'values' &&
      one.values.some((value) => findWords(wanted, value).some((met) => met >= NAMED)),
  );
  // Also covers the case that no condition was found. planQuery then gives up, as it would
  // otherwise return the very rows that were to be left out.
  if (meant?.kind !== 'values') return false;
  // Changes the object inside the caller's array, so planQuery needs no new list.
  meant.isExcluded = true;
  return true;
}

/** What a row is called comes first, then what the question is about, then whatever else there is room for. */
function chooseFields({ table, places, fields }: NamedTable, asked: readonly Field[]): Field[] {
  const own = fields.filter(({ path }) => path.length === 0);
  const name = nameOf(table);
  const names = places.flatMap((place) => {
    const column = nameOf(place.table);
    return place.path.length === 1 && column ? { ...place, column } : [];
  });
  // Stands in for a missing name column. Of a key with several columns only the first is shown.
  const key = own.filter(({ column }) => column.isKey).slice(0, 1);
  const called = name ? own.filter(({ column }) => column === name) : key;
  const others = [...names, ...own.filter(({ column }) => !column.isKey && column.kind !== 'other')];
  const all = [...called, ...asked, ...others];
  // The same column can be reached along different paths and then means something else, so the
  // paths have to agree as well.
  const isSame = (a: Field, b: Field) =>
    a.column === b.column &&
    a.path.length === b.path.length &&
    a.path.every((step, i) => step.to === b.path[i]?.to);
  // Keeps the first of equal fields, and does so before the cut, so repeats don't use up room: a
  // name followed by region, name and date leaves two of the five places for others.
  return all.filter((field, i) => all.findIndex((one) => isSame(one, field)) === i).slice(0, MAX_FIELDS);
}
