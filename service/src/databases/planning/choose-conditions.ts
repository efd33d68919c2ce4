import { termsIn } from '../../answers/language/terms.ts';
import { findWords } from '../../answers/ranking.ts';
import { MAX_VALUES, patternsOf, type ValuesByTable } from '../query/find-values.ts';
import type { Condition } from '../query/query.ts';
import type { Request } from '../request/read-request.ts';
import { bestNamed, bestOf, ELSEWHERE, type Met, NAMED, type NamedTable } from './named-table.ts';

/** The least match by which a word of the question becomes a condition for a text. */
export const VALUE_MATCH = 0.64;
/** How much worse other texts may match than the best one to be included in its condition. */
const ALIKE = 0.05;
/** A factor for texts that occur literally in the question. */
const LITERAL = 1.2;

export interface Chosen {
  conditions: Condition[];
  /** For each word, how well the conditions match it. */
  met: Met;
}

/**
 * Finds the conditions for the texts and numbers in the question. Undefined if no column fits a number, since the question
 * is then about something else.
 */
export function chooseConditions(
  named: NamedTable,
  values: ValuesByTable,
  { said, latest }: Pick<Request, 'said' | 'latest'>,
): Chosen | undefined {
  const byText = chooseTexts(named, values, said);
  const { wanted, fields } = named;
  const conditions = byText.conditions.map((one) => (latest ? replaceEarlier(one, latest) : one));
  const met = [...byText.met];
  for (const [i, { forms }] of wanted.entries()) {
    const value = Number(forms[0]?.terms[0]);
    if (Number.isNaN(value) || (met[i] ?? 0) >= NAMED) continue;
    const numbers = fields.filter(({ column }) => column.kind === 'number');
    // "Floor 2" names the column beside the number; "order 4711" means the row with this key.
    const isBeside = (word: number) => (word === i - 1 || word === i + 1) && (named.title[word] ?? 0) < NAMED;
    const field =
      bestNamed(
        numbers.filter(({ column }) => !column.isKey),
        wanted,
        isBeside,
      ) ?? keyOf(named);
    if (!field) return undefined;
    conditions.push({ kind: 'number', field, sign: '=', value });
    met[i] = 1;
  }
  return { conditions, met };
}

/** The key column, if it is a single number. */
function keyOf({ table, fields }: NamedTable) {
  const [name, ...others] = table.key;
  const key = fields.find(({ path, column }) => path.length === 0 && column.name === name);
  return others.length === 0 && key?.column.kind === 'number' ? key : undefined;
}

/** Repeatedly adds the text that matches most of the remaining words, until none matches any. */
function chooseTexts(
  { wanted, places, fields }: NamedTable,
  values: ValuesByTable,
  question: string,
): Chosen {
  const inNames = bestOf(
    [...places, ...fields].map(({ met }) => met),
    wanted,
  );
  const said = withoutBlanks(question);
  const candidates = fields.flatMap((field) => {
    const found = (values.get(field.table) ?? []).filter(({ column }) => column === field.column);
    const isCut = found.some((one) => one.isCut);
    return [...new Set(found.flatMap(({ values }) => values))].map((value) => {
      // A text that only matches words for the table itself is no condition: all orders are orders.
      const met = findWords(wanted, value).map((one) => (one >= VALUE_MATCH ? one : 0));
      const tells = met.some((one, i) => one > 0 && (inNames[i] ?? 0) < NAMED);
      const isSaid = said.includes(withoutBlanks(value));
      return { field, value, isCut, met: tells ? met : [], weight: isSaid ? LITERAL : 1 };
    });
  });
  const met = wanted.map(() => 0);
  const conditions: Condition[] = [];
  for (;;) {
    const rated = candidates.map((one) => {
      const words = one.met.flatMap((rate, i) => (rate > 0 && !met[i] ? i : []));
      const gain = words.reduce((sum, i) => sum + (wanted[i]?.weight ?? 0) * (one.met[i] ?? 0), 0);
      return { ...one, words, gain: gain * one.weight * ELSEWHERE ** one.field.path.length };
    });
    const [best] = rated.sort((a, b) => b.gain - a.gain);
    if (!best || best.gain === 0) return { conditions, met };
    const { field, words } = best;
    const alike = rated.filter((one) => one.field === field && one.gain >= best.gain * (1 - ALIKE));
    for (const i of alike.flatMap((one) => one.words))
      met[i] = Math.max(...alike.map((one) => one.met[i] ?? 0)) * ELSEWHERE ** field.path.length;
    const texts = alike.map(({ value }) => value);
    const known = conditions.find((one) => one.kind === 'values' && one.field === field);
    if (best.isCut && texts.length >= MAX_VALUES) {
      conditions.push({ kind: 'patterns', field, words: words.map((i) => patternsOf(wanted[i])) });
    } else if (known?.kind === 'values') {
      // "Harbour Café and Mill School" means the rows of either.
      known.values.push(...texts);
    } else conditions.push({ kind: 'values', field, values: texts });
  }
}

/** After a follow-up such as "And Mill School?", only the new value of a condition counts. */
function replaceEarlier(condition: Condition, latest: string): Condition {
  if (condition.kind !== 'values') return condition;
  const terms = new Set(termsIn(latest));
  const values = condition.values.filter((value) => termsIn(value).some((term) => terms.has(term)));
  return values.length > 0 ? { ...condition, values } : condition;
}

function withoutBlanks(text: string): string {
  return text.toLowerCase().replace(/\s+/g, '');
}
