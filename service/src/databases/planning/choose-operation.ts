import { termsIn } from '../../answers/language/terms.ts';
import { findWords } from '../../answers/ranking.ts';
import { vocabularyOf } from '../../answers/wanted-words.ts';
import type { Condition, Grouping, Query } from '../query/query.ts';
import type { Request } from '../request/read-request.ts';
import { type Field, keyOf, nameOf, type Place } from '../structure/fields.ts';
import { wordsOf } from '../structure/wording.ts';
import { bestNamed, type Met, NAMED, type NamedTable, wantedIn } from './named-table.ts';

type Asked = Pick<Query, 'operation' | 'measure' | 'grouping' | 'distinct'> & {
  /** Whether the question counts the rows of this table. */
  isCounted?: boolean;
};

/** Usual names of amount columns, for questions that only say "how much" or "how many". */
const usual = {
  price: '금액 매출 가격 amount revenue price',
  weight: '무게 weight',
  amount: '수량 재고 quantity stock',
  spending: '지출 금액 spent amount cost',
};

/** Columns whose sum has no meaning. */
const single = /\b(price|rate|percent|ratio|level|age)\b|단가|판매가|가격|기준|나이|율$/i;

const isMoney = ({ column }: Field) =>
  /amount|price|revenue|total|cost|금액|매출|\(원\)/i.test(wordsOf(column));

const times = [
  { unit: 'day', said: /^(day|일|일자|날짜|날)$/i },
  { unit: 'month', said: /^(month|월|달)$/i },
  { unit: 'year', said: /^(year|연도|년도|년|해)$/i },
] as const;

/** The parts of the query that are already chosen. */
interface ChosenBefore {
  conditions: readonly Condition[];
  date: Field | undefined;
  /** Whether a condition uses the word. */
  isValue(word: number): boolean;
}

/** Chooses the calculation and its column. Undefined if the table has no suitable column. */
export function chooseOperation(
  named: NamedTable,
  request: Request,
  { conditions, date, isValue }: ChosenBefore,
): Asked | undefined {
  const { wanted, title } = named;
  const { operation, quantity, isMany } = request;
  // "Most" can't refer to prices and the like, of which only the highest makes sense.
  const amounts = amountsOf(named).filter(({ column }) => !isMany || !single.test(wordsOf(column)));
  const usually = (...kinds: (keyof typeof usual)[]) =>
    kinds.map((kind) => bestByWords(amounts, usual[kind])).find(Boolean);
  // Of a table "orders", the column "order amount" is chosen only if it matches better than the table's name. Where an
  // amount is asked for, as in "how much stock", the column is meant. "Sales" means money unless they are counted.
  const isOwn = (word: number, { met }: { met: Met }) => {
    const [own, inTitle] = [met[word] ?? 0, title[word] ?? 0];
    return (own > inTitle || (request.isAmount && own >= NAMED)) && !isValue(word);
  };
  const byName = bestNamed(amounts, wanted, isOwn, (field) => !isMany && isMoney(field));
  const bySales = request.isSales && operation !== 'count' ? usually('price') : undefined;
  const measure = (byName ?? (quantity ? usually(quantity) : bySales))?.column;
  const kind = conditions.find(({ kind, field }) => kind === 'values' && field.path.length > 0)?.field;
  // "The most sold purifier" compares the products of that kind.
  const compared = kind ?? (request.isWho ? findPeople(named) : undefined);
  const isRanked = isMany && (operation === 'most' || operation === 'least');
  const grouping =
    chooseGrouping(named, request, date) ?? (isRanked && compared ? byPlace(compared) : undefined);

  switch (operation) {
    case 'count': {
      const counted = chooseCounted(named, request, isValue, usually('amount'));
      return counted && { ...counted, grouping };
    }
    case 'sum':
    case 'average': {
      const added = measure ?? usually('price', 'amount')?.column;
      return { operation: added ? operation : 'count', measure: added, grouping };
    }
    case 'most':
    case 'least': {
      const compared = measure ?? (grouping ? usually('amount') : usually('price', 'amount'))?.column;
      return compared || grouping ? { operation, measure: compared, grouping } : undefined;
    }
  }
  const { isList, isLatest, isWhich, isShort, comparison } = request;
  const isForRows = isList || isLatest || isWhich || isShort || comparison !== undefined;
  const isAdded = grouping !== undefined || (request.isAmount && !isForRows);
  if (measure && isAdded && !single.test(wordsOf(measure))) return { operation: 'sum', measure, grouping };
  return { operation: grouping ? 'count' : 'rows', grouping };
}

/** The number columns of the table itself. Those of referenced tables would be counted once for each row. */
export function amountsOf({ fields }: NamedTable) {
  return fields.filter(({ path, column }) => path.length === 0 && column.kind === 'number' && !column.isKey);
}

/** The one whose name is most similar to the words. */
export function bestByWords<Named extends Field>(
  among: readonly Named[],
  words: string,
  nameOf = ({ column }: Named) => wordsOf(column),
): Named | undefined {
  const names = among.map(nameOf);
  const wanted = wantedIn(words, vocabularyOf(names));
  const rated = among.map((field, i) => ({ field, met: Math.max(0, ...findWords(wanted, names[i] ?? '')) }));
  return rated.filter(({ met }) => met >= NAMED).sort((a, b) => b.met - a.met)[0]?.field;
}

/**
 * "How many orders" counts rows, "how many customers ordered" counts referenced rows, and "how many filters" adds up
 * amounts. Undefined if nothing in the table matches what is counted.
 */
function chooseCounted(
  named: NamedTable,
  { counted = '', quantity, isAmount }: Request,
  isValue: (word: number) => boolean,
  usualAmount: Field | undefined,
): Asked | undefined {
  const { wanted, title, places, fields } = named;
  const terms = new Set(termsIn(counted));
  const isCounted = (word: number) => wanted[word]?.forms[0]?.terms.some((term) => terms.has(term)) ?? false;
  const words = wanted.flatMap((_, i) => (isCounted(i) ? i : []));
  const bestFor = (met: readonly number[]) => Math.max(0, ...words.map((i) => met[i] ?? 0));
  // "How many orders" doesn't refer to the column "order amount", since money isn't counted.
  const added = amountsOf(named).filter((field) => !single.test(wordsOf(field.column)) && !isMoney(field));
  const amount = bestNamed(added, wanted, isCounted);
  const inTitle = bestFor(title);
  const inAmount = amount ? bestFor(amount.met) : 0;
  const isAdded = inAmount > inTitle || (isAmount && inAmount === inTitle) || quantity === 'amount';
  if (amount && isAdded) return { operation: 'sum', measure: amount.column };
  if (inTitle >= NAMED) return { operation: 'count', isCounted: true };
  if (usualAmount && (words.some(isValue) || quantity === 'amount'))
    return { operation: 'sum', measure: usualAmount.column };
  const elsewhere = places.filter(({ path }) => path.length > 0);
  const place = bestNamed(elsewhere, wanted, isCounted);
  if (place) return { operation: 'count', distinct: keyOf(place) };
  const texts = fields.filter(({ column }) => column.kind === 'text');
  if (words.length === 0 || words.some(isValue)) return { operation: 'count' };
  const text = bestNamed(texts, wanted, isCounted);
  return text && { operation: 'count', distinct: [text] };
}

function chooseGrouping(
  { wanted, title, places, fields }: NamedTable,
  { operation, quantity, per }: Request,
  date: Field | undefined,
): Grouping | undefined {
  const time = times.find(({ said }) => said.test(per ?? ''));
  if (time) return date && { kind: 'time', field: date, unit: time.unit };
  const isComparing = (operation === 'most' || operation === 'least') && !quantity;
  if (!per && !isComparing) return undefined;
  const elsewhere = places.filter(({ path }) => path.length > 0);
  const texts = fields.filter(({ column }) => column.kind === 'text');
  const find = (isMeant: (word: number) => boolean): Grouping | undefined => {
    const [place, text] = [bestNamed(elsewhere, wanted, isMeant), bestNamed(texts, wanted, isMeant)];
    const isBetter = place && (!text || Math.max(...place.met) >= Math.max(...text.met));
    return isBetter ? byPlace(place) : text && { kind: 'text', field: text, identity: [] };
  };
  const terms = new Set(termsIn(per ?? ''));
  const isPer = (word: number) => wanted[word]?.forms[0]?.terms.some((term) => terms.has(term)) ?? false;
  // "Top customers by amount" names the groups without "by".
  return find(isPer) ?? (isComparing ? find((word) => (title[word] ?? 0) < NAMED) : undefined);
}

/** The referenced table of people or companies, if there is one. */
function findPeople({ places }: NamedTable): Place | undefined {
  const elsewhere = places.filter(({ path }) => path.length > 0);
  const wanted = wantedIn('고객 거래처 직원 담당 customer client employee person', vocabularyOf([]));
  const rated = elsewhere.map((place) => ({
    place,
    met: Math.max(...findWords(wanted, wordsOf(place.table))),
  }));
  return rated.filter(({ met }) => met >= NAMED).sort((a, b) => b.met - a.met)[0]?.place;
}

function byPlace(place: Place): Grouping | undefined {
  const identity = keyOf(place);
  const column = nameOf(place.table);
  const field = column ? { ...place, column } : identity[0];
  return field && { kind: 'text', field, identity };
}
