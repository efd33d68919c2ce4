import type { RatedPassage } from './ranking.ts';
import type { WantedWord } from './wanted-words.ts';

/** With less of the question's words met, by weight, the documents don't tell. */
const MIN_SHARE = 0.39;

/** For headings, and for texts without the date, say, that is asked for. */
const PENALTY = 0.25;

/** A passage that does as well as the best may be the one that was meant; any other is beside the point. */
const CLOSE = 0.98;

/**
 * How people ask for two things at once, or for one beside another. A verb that ends in "-고" joins two questions only
 * when one has been asked before it.
 */
const asksForTwo =
  /,|(와|과|랑|하고(?! (나|싶|있)))\s|(얼마|언제|누[가구]|어디|무엇|뭐|며칠|몇)\S*( \S+)?고\s|(?<=\S )and\b|\bcompare\b/i;

/** The passages that answer: one, two for a question that needs both, or none. */
export function choosePassages(
  question: string,
  wanted: readonly WantedWord[],
  rated: readonly RatedPassage[],
): RatedPassage[] {
  const scoreOf = (one: RatedPassage) => score(wanted, one) - (one.couldAnswer ? 0 : PENALTY);
  const first = best(rated, scoreOf);
  if (!first) return [];
  // Many people keep a document twice.
  const others = rated.filter(({ passage }) => passage.text !== first.passage.text);
  const close = others.filter((one) => one.hasWords && scoreOf(one) >= CLOSE * scoreOf(first));
  const second = (asksForTwo.test(question) && findSecond(wanted, others, first)) || best(close, scoreOf);
  const chosen = second ? [first, second] : [first];
  const met = wanted.map((_, i) => Math.max(...chosen.map((one) => one.met[i] ?? 0)));
  return share(wanted, met) < MIN_SHARE ? [] : chosen;
}

/** The passage that tells most of what the first leaves open. */
function findSecond(
  wanted: readonly WantedWord[],
  rated: readonly RatedPassage[],
  first: RatedPassage,
): RatedPassage | undefined {
  const rest = wanted.map((word, i) => ({ ...word, weight: (first.met[i] ?? 0) < 0.5 ? word.weight : 0 }));
  const second = best(rated, (one) => score(rest, one));
  return second && share(rest, second.met) >= MIN_SHARE ? second : undefined;
}

function best(
  rated: readonly RatedPassage[],
  scoreOf: (one: RatedPassage) => number,
): RatedPassage | undefined {
  return rated.map((one) => ({ one, score: scoreOf(one) })).sort((a, b) => b.score - a.score)[0]?.one;
}

function score(wanted: readonly WantedWord[], { met, passage }: RatedPassage): number {
  return share(wanted, met) - (passage.isHeading ? PENALTY : 0);
}

/** From 0 to 1: how much of what was wanted is met. */
function share(wanted: readonly WantedWord[], met: readonly number[]): number {
  const total = wanted.reduce((sum, { weight }) => sum + weight, 0);
  return total > 0 ? wanted.reduce((sum, { weight }, i) => sum + weight * (met[i] ?? 0), 0) / total : 0;
}
