import { termsIn } from '../../answers/language/terms.ts';
import { findWords } from '../../answers/ranking.ts';
import { MAX_VALUES, patternsOf, type ValuesByTable } from '../query/find-values.ts';
import type { Condition } from '../query/query.ts';
import type { Request } from '../request/read-request.ts';
import { bestNamed, bestOf, ELSEWHERE, type Met, NAMED, type NamedTable } from './named-table.ts';

/** So well a text has to match a word that chooses rows by it. */
export const VALUE_MATCH = 0.64;
/** So much less a second text may match to be meant as well. */
const ALIKE = 0.05;
/** What the question says word for word is meant rather than what only sounds like it. */
const LITERAL = 1.2;

export interface Chosen {
  conditions: Condition[];
  /** How well they meet each word. */
  met: Met;
}

/**
 * Chooses rows by the texts and numbers that the question names. Undefined where it names a number that the table knows
 * nothing of: the question is about something else.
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
    // "Floor 2" names the column; "order 4711" is the row of that number.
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

/** The number that names a row of the table. */
function keyOf({ table, fields }: NamedTable) {
  const [name, ...others] = table.key;
  const key = fields.find(({ path, column }) => path.length === 0 && column.name === name);
  return others.length === 0 && key?.column.kind === 'number' ? key : undefined;
}

/** Takes the texts that meet most of what is still open, until none is left that meets a word well. */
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
      // What a name says already chooses no rows by itself: all orders are orders.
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
      // "Harbour Café and Mill School" wants those of both.
      known.values.push(...texts);
    } else conditions.push({ kind: 'values', field, values: texts });
  }
}

/** "And Mill School?" no longer wants what the question before it did. */
function replaceEarlier(condition: Condition, latest: string): Condition {
  if (condition.kind !== 'values') return condition;
  const terms = new Set(termsIn(latest));
  const values = condition.values.filter((value) => termsIn(value).some((term) => terms.has(term)));
  return values.length > 0 ? { ...condition, values } : condition;
}

function withoutBlanks(text: string): string {
  return text.toLowerCase().replace(/\s+/g, '');
}
