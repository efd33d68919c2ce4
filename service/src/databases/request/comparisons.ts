/*
 * Finds the first comparison in a question by trying the signs in order, Korean wording before
 * English for each, and turns its number and factor into a plain value. "100만원 이상" becomes >=
 * 1,000,000; without a factor the number is multiplied by 1.
 */
import type { RemainingText } from './remaining-text.ts';

export type Comparison = '>' | '>=' | '<' | '<=';

const factors: Record<string, number> = { 천: 1e3, 만: 1e4, 백만: 1e6, 천만: 1e7, 억: 1e8, k: 1e3, m: 1e6 };
/**
 * The longer factors must come before the single letters: otherwise "3천만원 이하" would match 천 alone,
 * let 만원 pass as the unit, and give 3,000 instead of 30,000,000.
 */
const number = '(?<number>\\d[\\d,]*(?:\\.\\d+)?)\\s?(?<factor>백만|천만|[천만억]|[km]\\b)?';
const korean = (said: string) => new RegExp(`${number}[^\\s\\d]{0,2}\\s?(?:${said})`);
const english = (said: string) => new RegExp(`\\b(?:${said}) \\p{Sc}?${number}`, 'iu');

const signs: readonly [Comparison, RegExp, RegExp][] = [
  ['>=', korean('이상(?:인|의)?'), english('at least')],
  ['<=', korean('이하(?:인|의)?'), english('at most|up to')],
  [
    '>',
    korean('초과(?:인|의)?|넘\\S*|보다 (?:많|크|비싸|높)\\S*'),
    english('over|above|exceeding|(?:more|greater|higher) than'),
  ],
  [
    '<',
    korean('미만(?:인|의)?|안 되는|보다 (?:적|작|싸|낮)\\S*'),
    english('under|below|(?:less|fewer|lower|cheaper) than'),
  ],
];

/** Removes a comparison such as "over 5,000" or "100만원 이상" from the text, and returns it. */
export function takeComparison(rest: RemainingText): { sign: Comparison; value: number } | undefined {
  for (const [sign, ...patterns] of signs) {
    const found = rest.take(...patterns);
    if (!found) continue;
    const factor = factors[found.factor?.toLowerCase() ?? ''] ?? 1;
    return { sign, value: Number(found.number?.replaceAll(',', '')) * factor };
  }
  return undefined;
}
