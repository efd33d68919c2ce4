import { type AskedOperation, askedOperation } from '../../answers/tables/operations.ts';
import { type AskedPeriod, readPeriod } from './periods.ts';

export type Comparison = '>' | '>=' | '<' | '<=';

/** What a question wants to know of a table, apart from what it is about. */
export interface Request {
  operation?: AskedOperation['operation'];
  quantity?: AskedOperation['quantity'];
  period?: AskedPeriod;
  comparison?: { sign: Comparison; value: number };
  /** So many of the first are wanted. */
  count?: number;
  /** "By region", "지역별": told for each of them. */
  per?: string;
  /** The latest rows come first, and are all that is wanted. */
  isLatest: boolean;
  /** Whether it asks for rows as such, or which of them are of some kind. */
  isList: boolean;
  isWhich: boolean;
  /** Whether it compares how many there are, not how high something is. */
  isMany: boolean;
  /** Whether it is about what was earned, whatever the table calls that. */
  isSales: boolean;
  /** What is counted, as the question calls it. */
  counted?: string;
  /** The question without the words that are told by the above. */
  rest: string;
}

const factors: Record<string, number> = { 천: 1e3, 만: 1e4, 백만: 1e6, 천만: 1e7, 억: 1e8, k: 1e3, m: 1e6 };
const number = '(?<number>\\d[\\d,]*(?:\\.\\d+)?)\\s?(?<factor>백만|천만|[천만억]|[km]\\b)?';

const comparisons: readonly [RegExp, Comparison][] = [
  [new RegExp(`${number}[^\\s\\d]{0,2}\\s?이상(?:인|의)?`), '>='],
  [new RegExp(`${number}[^\\s\\d]{0,2}\\s?이하(?:인|의)?`), '<='],
  [new RegExp(`${number}[^\\s\\d]{0,2}\\s?(?:초과(?:인|의)?|넘\\S*|보다 (?:많|크|비싸|높)\\S*)`), '>'],
  [new RegExp(`${number}[^\\s\\d]{0,2}\\s?(?:미만(?:인|의)?|안 되는|보다 (?:적|작|싸|낮)\\S*)`), '<'],
  [new RegExp(`\\bat least \\p{Sc}?${number}`, 'iu'), '>='],
  [new RegExp(`\\bat most \\p{Sc}?${number}`, 'iu'), '<='],
  [new RegExp(`\\b(?:over|above|more than|greater than|higher than|exceeding) \\p{Sc}?${number}`, 'iu'), '>'],
  [
    new RegExp(`\\b(?:under|below|less than|fewer than|lower than|cheaper than) \\p{Sc}?${number}`, 'iu'),
    '<',
  ],
];

const top = /\b(?:the )?top\b(?: (?<count>\d{1,3})\b)?|상위 ?(?:(?<korean>\d{1,3}) ?(?:개|명|곳|건|위)?)?/i;
const latest = /\b(?:latest|newest|most recent|last)\b(?: (?<count>\d{1,3}))?|최근|최신|마지막(?:으로)?/i;
const list = /\b(?:list|show(?: me)?)\b|보여\s?\S*|목록|리스트|명단|뽑아\s?\S*/gi;
const per =
  /(?<!\p{L})(?!특별|개별|차별|구별)(?<korean>\p{Script=Hangul}+)별(?:로|의)?(?!\p{L})|\b(?:by|per|each|every) (?<english>\p{L}+)/u;
const often: Record<string, string> = { monthly: 'month', yearly: 'year', annual: 'year', daily: 'day' };
const regular = /\b(monthly|yearly|annual|daily)\b/i;
const countedIn =
  /\bhow many (?<english>[^?.,]+?)(?= (?:are|is|were|was|did|do|does|have|has|had|in|on|at|of|from|with|by|cost|came|bought|paid|sold|\w+ed)\b|[?.,]|$)/i;
const countedInKorean = /(?<korean>\S+) ?몇/;

/** Words that only say where to look. */
const sources =
  /\b(?:databases?|db|tables?|records?|rows?)\b|(?:업무 ?)?(?:DB|디비|데이터베이스|테이블)(?:에서|에는|에|의)?/gi;

export function readRequest(question: string): Request {
  const { period, rest: timeless } = readPeriod(question.replace(sources, ' '));
  let rest = timeless;
  const take = (pattern: RegExp) => {
    const found = pattern.exec(rest);
    if (found) rest = rest.replace(found[0], ' ');
    return found?.groups;
  };
  const comparison = takeComparison(take);
  const isRanked = top.test(rest);
  const { count: topCount, korean: topKorean } = take(top) ?? {};
  const newest = isRanked ? undefined : latest.exec(rest);
  if (newest) rest = rest.replace(newest[0], ' ');
  const { korean, english } = per.exec(rest)?.groups ?? {};
  // What it is told for is part of what the question is about.
  if (korean) rest = rest.replace(per, ` ${korean} `);
  const repeated = regular.exec(rest)?.[1]?.toLowerCase() ?? '';
  rest = rest.replace(regular, ' ');
  const count = Number(topCount ?? topKorean ?? newest?.groups?.count) || undefined;
  const counted = countedIn.exec(rest)?.groups?.english ?? countedInKorean.exec(rest)?.groups?.korean;
  const asked = askedOperation(rest);
  const told = (asked?.rest ?? rest).replace(list, ' ');
  return {
    operation: asked?.operation ?? (isRanked ? 'most' : undefined),
    quantity: asked?.quantity,
    period,
    comparison,
    count,
    per: korean ?? english ?? often[repeated],
    isLatest: newest !== null && newest !== undefined,
    isList: rest.search(list) >= 0,
    isWhich: /\bwhich\b|어느|어떤|무슨/i.test(rest),
    isMany: /많|적은|적게|\bthe (?:most|least)\b(?! expensive)|fewest/i.test(rest),
    isSales: /매출|판매액|\b(?:sales|revenue|turnover)\b/i.test(rest),
    counted,
    rest: told,
  };
}

function takeComparison(
  take: (pattern: RegExp) => Record<string, string> | undefined,
): Request['comparison'] {
  for (const [pattern, sign] of comparisons) {
    const found = take(pattern);
    if (!found) continue;
    const factor = factors[found.factor?.toLowerCase() ?? ''] ?? 1;
    return { sign, value: Number(found.number?.replaceAll(',', '')) * factor };
  }
  return undefined;
}
