import { termsOf, wordsIn } from '../../answers/language/terms.ts';
import { findWords } from '../../answers/ranking.ts';
import { findWantedWords, shareOf, type Vocabulary, type WantedWord } from '../../answers/wanted-words.ts';
import { type Field, type Place, placesFrom } from '../structure/fields.ts';
import type { Structure, Table } from '../structure/structure.ts';
import { wordsOf } from '../structure/wording.ts';

/** The least match by which a word of the question refers to a name. */
export const NAMED = 0.5;
/** A factor for names in referenced tables, which are meant less often than the table's own. */
export const ELSEWHERE = 0.96;

/** Subtracted if a name has further words: "order lines" are not quite "orders". */
const INEXACT = 0.05;

/** A factor for what is usually meant, to decide between names that match equally well. */
const LIKELY = 1.1;

/** For each word of the question, how well something matches it, from 0 to 1. */
export type Met = readonly number[];

/** A table with the matches between its names and the question. */
export interface NamedTable {
  table: Table;
  wanted: readonly WantedWord[];
  /** The match of the table's own name. */
  title: Met;
  places: readonly (Place & { met: Met })[];
  fields: readonly (Field & { met: Met })[];
}

/** The words of a question with their translations, since many databases have English names only. */
export function wantedIn(text: string, vocabulary: Vocabulary): WantedWord[] {
  const translated = findWantedWords(text, vocabulary, true);
  return findWantedWords(text, vocabulary, false).map((word, i) => {
    const forms = [...word.forms, ...(translated[i]?.forms ?? [])];
    const isSelling = forms.some(({ terms }) => selling.has(terms.join()));
    return {
      weight: Math.min(word.weight, translated[i]?.weight ?? word.weight),
      forms: isSelling ? [...forms, ...orders] : forms,
    };
  });
}

/** Most databases store sales as orders, so words for selling also match these. */
const selling = new Set(['sell', 'sold', 'sale', '판매', '매출'].map((word) => termsOf(word).join()));
const orders = ['order', 'invoice', '주문'].map((word) => ({ terms: termsOf(word), strength: 0.7 }));

/** For each word, the match of the best name. */
export function matchNames(names: readonly Named[], wanted: readonly WantedWord[]): Met {
  return bestOf(
    names.map((named) => matchName(named, wanted)),
    wanted,
  );
}

export function nameTable(structure: Structure, table: Table, wanted: readonly WantedWord[]): NamedTable {
  const places = placesFrom(structure, table);
  const match = ({ path }: Place, named: Named) =>
    matchName(named, wanted).map((met) => met * ELSEWHERE ** path.length);
  return {
    table,
    wanted,
    title: match({ path: [], table }, table),
    places: places.map((place) => ({ ...place, met: match(place, place.table) })),
    fields: places.flatMap((place) =>
      place.table.columns.map((column) => ({ ...place, column, met: match(place, column) })),
    ),
  };
}

type Named = Parameters<typeof wordsOf>[0];

/** Matches the name or the comment, whichever is better. */
function matchName({ name, comment }: Named, wanted: readonly WantedWord[]): Met {
  const texts = [wordsOf({ name, comment: null }), ...(comment ? [comment] : [])];
  return bestOf(
    texts.map((text) => matchText(text, wanted)),
    wanted,
  );
}

function matchText(text: string, wanted: readonly WantedWord[]): Met {
  const met = findWords(wanted, text);
  if (!met.some((one) => one > 0)) return met;
  const words = wordsIn(text);
  const said = words.filter((word) => findWords(wanted, word).some((one) => one >= NAMED));
  const exactness = 1 - INEXACT * (1 - said.length / words.length);
  return met.map((one) => one * exactness);
}

/** The one whose name matches most of the relevant words; undefined if none matches any. */
export function bestNamed<One extends { met: Met }>(
  among: readonly One[],
  wanted: readonly WantedWord[],
  counts: (word: number, one: One) => boolean = () => true,
  isLikely: (one: One) => boolean = () => false,
): One | undefined {
  const rated = among.map((one) => {
    const met = one.met.map((rate, i) => (rate >= NAMED && counts(i, one) ? rate : 0));
    return { one, share: shareOf(wanted, met) * (isLikely(one) ? LIKELY : 1) };
  });
  return rated.filter(({ share }) => share > 0).sort((a, b) => b.share - a.share)[0]?.one;
}

/** The maximum for each word. */
export function bestOf(mets: readonly Met[], wanted: readonly WantedWord[]): number[] {
  return wanted.map((_, i) => Math.max(0, ...mets.map((met) => met[i] ?? 0)));
}
