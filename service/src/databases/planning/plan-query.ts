import { questionWords } from '../../answers/language/question-words.ts';
import { isHangul } from '../../answers/language/terms.ts';
import { findWords } from '../../answers/ranking.ts';
import { shareOf, vocabularyOf } from '../../answers/wanted-words.ts';
import type { ValuesByTable } from '../query/find-values.ts';
import type { Condition, Query } from '../query/query.ts';
import type { Request } from '../request/read-request.ts';
import type { Field } from '../structure/fields.ts';
import type { Table } from '../structure/structure.ts';
import { chooseConditions } from './choose-conditions.ts';
import { chooseFields } from './choose-fields.ts';
import { amountsOf, bestByWords, chooseOperation } from './choose-operation.ts';
import { findSought } from './find-sought.ts';
import { bestNamed, bestOf, type Met, NAMED, type NamedTable, wantedIn } from './named-table.ts';

/** "How many parts does Wrenfold Parts supply?" is a question about parts rather than suppliers. */
const COUNTED = 1.1;

/** The texts in tables that contain words of the question. */
export interface FoundTexts {
  values: ValuesByTable;
  /** Tables that took too long to search, so that they may contain further texts. */
  unsearched: ReadonlySet<Table>;
}

/** Builds the query of one table for a question. Undefined if the question can't be about this table. */
export function planQuery(named: NamedTable, request: Request, texts: FoundTexts): Query | undefined {
  const { values, unsearched } = texts;
  const { table, wanted, title, places, fields } = named;
  const chosen = chooseConditions(named, values, request);
  if (!chosen) return undefined;
  const { conditions, met } = chosen;
  if (request.excluded && !exclude(conditions, request.excluded)) return undefined;
  const isTitle = (word: number) => (title[word] ?? 0) >= NAMED;
  const isValue = (word: number) => (met[word] ?? 0) >= NAMED;

  const date = chooseDate(named);
  if (request.period) {
    if (!date) return undefined;
    conditions.push({ kind: 'period', field: date, period: request.period });
  }
  const operation = chooseOperation(named, request, { conditions, date, isValue });
  if (!operation) return undefined;
  const { isCounted, ...asked } = operation;
  const measure = fields.find(({ path, column }) => path.length === 0 && column === asked.measure);
  if (request.comparison) {
    const field = measure ?? chooseCompared(named);
    if (!field) return undefined;
    conditions.push({ kind: 'number', field, ...request.comparison });
  }
  if (request.isShort) {
    const limited = findLimit(named);
    if (!limited) return undefined;
    conditions.push(limited);
  }
  const allMet = bestOf([met, ...places.map((one) => one.met), ...fields.map((one) => one.met)], wanted);
  if (leavesOutName(request, allMet)) return undefined;
  // In a table that was not searched, an unknown word may still be one of its texts.
  const isSearched = !places.some((place) => unsearched.has(place.table));
  if (!isSearched && allMet.some((one) => one < NAMED)) return undefined;
  const sought = request.sought && findSought(named, request.sought);
  // Without a column for the requested detail, the rows don't answer the question.
  if (asked.operation === 'rows' && request.sought && !sought) return undefined;
  const compared = conditions.flatMap((one) => (one.kind === 'limit' ? [one.field, one.limit] : one.field));
  const used = [...compared, sought, date, measure].filter((field) => field !== undefined);
  return {
    table,
    conditions,
    ...asked,
    unit: measure && fields.find(({ path, column }) => path.length === 0 && unitName.test(column.name)),
    fields: chooseFields(named, used, (word) => !isTitle(word) && !isValue(word)),
    date,
    count: request.count,
    place: request.place,
    share: shareOf(wanted, allMet) * (isCounted ? COUNTED : 1),
  };
}

/** Names of columns that hold the unit of the amounts in the same row. */
const unitName = /^(.*_)?(currency|uom)(_code)?$|^unit$|^통화$|^단위$/i;

/** The date column that the question refers to. Those for when a row was created or changed are the last choice. */
function chooseDate({ wanted, places, fields }: NamedTable): Field | undefined {
  const dates = fields.filter(({ column }) => column.kind === 'date');
  const isPlace = (word: number) => places.some(({ met }) => (met[word] ?? 0) >= NAMED);
  return (
    bestNamed(dates, wanted, (word) => !isPlace(word)) ??
    dates.find(({ column }) => !/creat|updat|modif/i.test(column.name)) ??
    dates[0]
  );
}

/** The condition that the stock is at or below the reorder level, if the table has both columns. */
function findLimit(named: NamedTable): Condition | undefined {
  const amounts = amountsOf(named);
  const limit = bestByWords(amounts, '재주문 안전재고 reorder minimum');
  const field = bestByWords(
    amounts.filter((one) => one !== limit),
    '재고 stock quantity',
  );
  return limit && field && { kind: 'limit', field, limit };
}

/** The column that a number is compared with: "orders over 5,000" refers to their amounts. */
function chooseCompared(named: NamedTable): Field | undefined {
  const amounts = amountsOf(named);
  const isOwn = (word: number, { met }: { met: Met }) => (met[word] ?? 0) > (named.title[word] ?? 0);
  return (
    bestNamed(amounts, named.wanted, isOwn) ??
    bestNamed(amounts, named.wanted) ??
    bestByWords(amounts, '금액 가격 amount price') ??
    bestByWords(amounts, '수량 quantity')
  );
}

/** Whether the question contains a name that was not found. Ignoring it would give a result for all rows. */
function leavesOutName({ rest, said }: Request, met: Met): boolean {
  const names = new Set(
    said.match(/(?<=\S\s+["'“‘]?)\p{Lu}[\p{L}\p{N}]*/gu)?.map((name) => name.toLowerCase()),
  );
  return questionWords(rest).some(({ text, stem }, word) => {
    // Korean verbs differ from their stems, so words that are equal to theirs are nouns.
    const isName = isHangul(text) ? text.length > 1 && text === stem : names.has(text);
    return isName && (met[word] ?? 0) < NAMED;
  });
}

/** Inverts the condition for what the question excludes. Returns whether there is one. */
function exclude(conditions: readonly Condition[], excluded: string): boolean {
  const wanted = wantedIn(excluded, vocabularyOf([excluded]));
  const meant = conditions.find(
    (one) =>
      one.kind === 'values' &&
      one.values.some((value) => findWords(wanted, value).some((met) => met >= NAMED)),
  );
  if (meant?.kind !== 'values') return false;
  meant.isExcluded = true;
  return true;
}
