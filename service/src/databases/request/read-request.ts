import { asksAmongThose } from '../../answers/language/follow-up.ts';
import { type AskedPeriod, readBarePeriod } from '../../answers/language/periods.ts';
import { wholeQuestion } from '../../answers/language/whole-question.ts';
import { type AskedOperation, askedOperation } from '../../answers/tables/operations.ts';
import { type Comparison, takeComparison } from './comparisons.ts';
import { RemainingText } from './remaining-text.ts';
import { readSought, type Sought } from './sought.ts';

/** The parsed parts of a question that don't depend on the database. */
export interface Request {
  operation?: AskedOperation['operation'];
  quantity?: AskedOperation['quantity'];
  place?: AskedOperation['place'];
  period?: AskedPeriod;
  comparison?: { sign: Comparison; value: number };
  /** How many rows or groups are requested. */
  count?: number;
  /** What the result is grouped by, as in "by region" or "지역별". */
  per?: string;
  /** Whether the latest rows are requested. */
  isLatest: boolean;
  /** Whether it asks for a list of rows, or which rows are of some kind. */
  isList: boolean;
  isWhich: boolean;
  /** Whether it asks for a person or company. */
  isWho: boolean;
  /** Whether "most" compares quantities, and not the height of a value. */
  isMany: boolean;
  /** Whether it asks for revenue. */
  isSales: boolean;
  /** Whether it asks for an amount that can be added up, unlike a price. */
  isAmount: boolean;
  /** Whether it asks for items that are running out. */
  isShort: boolean;
  /** The requested detail. */
  sought?: Sought;
  /** The question's words for what is counted. */
  counted?: string;
  /** The question's words for what is excluded. */
  excluded?: string;
  /** The question without the words for the fields above. */
  rest: string;
  said: string;
  /** The latest question, if this request also includes earlier ones. */
  latest?: string;
}

/** In characters. Longer questions contain pasted text and are not about a table. */
const MAX_LENGTH = 500;

/** Words without a meaning for the query. */
const fillers =
  /\b(?:databases?|db|tables?|records?|rows?|our company|place|placed)\b|(?:업무 ?)?(?:DB|디비|데이터베이스|테이블)(?:에서|에는|에|의)?|(?:우리|저희) ?회사\S*|당사\S*|(?<!\p{L})(?:전체|현재|현황|데이터|중인|기준|내역|정보)(?:은|는|을|를|이|가|의|으로)?(?!\p{L})|들어[왔온]\S*|접수\S*/giu;

/** Questions that would need several queries. */
const beyond =
  /\b(?:compared|versus|vs|growth|percentage|per ?cent|ratio|proportion|share of)\b|%|대비|비율|증가율|감소율|퍼센트|비중|[월연일]평균|\b(?:monthly|yearly|daily|annual) average|\baverage (?:per|by|each) (?:day|month|year)\b/i;

const top = /\b(?:the )?top\b(?: (?<count>\d{1,3})\b)?|상위 ?(?:(?<korean>\d{1,3}) ?(?:개|명|곳|건|위)?)?/i;
const latest = /\b(?:latest|newest|most recent|last)\b(?: (?<count>\d{1,3}))?|최근|최신|마지막(?:으로)?/i;
const list = /\b(?:list|show(?: me)?)\b|보여\s?\S*|목록|리스트|명단|뽑아\s?\S*/gi;
const few = [
  /(?<!\d)(?<count>\d{1,2}) ?(?:건|개|명|곳)(?!\p{L}*(?:이상|이하))/u,
  /\b(?<count>\d{1,2}) (?=(?:most|least|best|\p{L}{3,}est)\b)/iu,
];
const per =
  /(?<!\p{L})(?!특별|개별|차별|구별)(?<korean>\p{Script=Hangul}+)별(?:로|의)?(?!\p{L})|\b(?:by|per|each|every) (?<english>\p{L}+)/u;
/** "What do I have to order?" also asks for items that are running out, but "by when do I have to order?" doesn't. */
const lacking =
  /\brunning (?:low|out|short)(?: (?:on|of))?\b|\b(?:low|short) (?:on|of|in stock)\b|부족\S*|모자[라란]\S*|떨어져 ?가\S*|재주문(?:할|해야)\S*/i;
const ordering =
  /\b(?:need|have|has|should|must)(?: to)?(?: be)? (?:re-?)?(?:order(?:ed)?|buy|bought)\b|(?:재?주문|발주|구매)(?:을|를)? ?(?:해야|할)\S*|사야\S*/i;
const asksWhat = /\b(?:what|which|any(?:thing)?)\b|뭐|뭘|무엇|무슨|어떤|어느/i;

/** "Which month had the highest sales?" compares months. */
const comparedTime = /(?<!\p{L})(?<time>달|월|해|날|month|year|day)(?:은|이|에|엔|이야)?(?!\p{L})/iu;
const times = /^(?:day|month|year|일|월|달|연도|년도|년)$/i;
const regular = /\b(?<often>monthly|yearly|annual|daily)\b/i;
const often: Record<string, string> = { monthly: 'month', yearly: 'year', annual: 'year', daily: 'day' };
const amount =
  /얼마|금액|수량|재고|매출|판매액|비용|\b(?:how much|amount|quantity|stock|sales|revenue|turnover|left)\b/i;
const price = /가격|판매가|단가|요금|\b(?:price|cost)s?\b/i;
const number = /건수|개수|인원수?|(?:^|\bthe |\btotal )number of\b/i;
const counted = [
  /\bhow many (?<counted>[^?.,]+?)(?= (?:are|is|were|was|did|do|does|have|has|had|in|on|at|of|from|with|by|cost|came|bought|paid|sold|\w+ed)\b|[?.,]|$)/i,
  /(?<counted>\S+) ?몇/,
];
const excluded = [
  /\b(?:not|excluding|except(?: for)?|without|other than) (?<excluded>\S+(?: \S+)?)/i,
  /에서 (?<excluded>\S+?)(?:[을를은는이가])? ?(?:제외|빼|뺀)/,
  /(?<excluded>\S+?(?: \S+?)?)(?:[을를은는이가])? ?(?:제외\S*|빼[고면]|뺀|말고|아닌)/,
];
const negation =
  /\b(?:not|never|without|except|excluding)\b|n['’]t\b|않|(?<!\p{L})안 |없는|제외|빼[고면]|뺀|아닌/iu;

/**
 * The possible readings of a question, the likeliest first. A follow-up is read together with the earlier questions first,
 * unless it is complete by itself.
 */
export function readRequests(question: string, earlierQuestions: readonly string[]): Request[] {
  if (question.length > MAX_LENGTH) return [];
  const own = readRequest(question);
  const whole = wholeQuestion(question, earlierQuestions);
  const together = whole && whole.length <= MAX_LENGTH ? readRequest(whole) : undefined;
  const requests = [together && { ...together, latest: question }, own];
  const asksItself = own && (own.operation || own.isList || own.isLatest || own.isSales);
  const isOwn = asksItself && !(together && asksAmongThose(question));
  return (isOwn ? requests.reverse() : requests).filter((one) => one !== undefined);
}

/** Common phrases, and the wording that the patterns below understand. */
const inOtherWords: readonly (readonly [RegExp, string])[] = [
  [/\bbest[- ]?sell(?:er|ing)s?\b(?: products?| items?)?/gi, 'the most sold product'],
  [/베스트 ?셀러/g, '가장 많이 팔린 제품'],
  [/(?<=\p{Script=Hangul}{2})중(?:인|이던)(?=[거것건]?(?!\p{L}))/gu, ' 중 '],
  [/(?:제일|젤|가장) ?잘 ?(?:나가|팔)\S*/g, '가장 많이 팔린'],
  [/\b(?:brought|brings?|bringing) in\b/gi, 'sales'],
  [/\b(?:minus|net of)\b/gi, 'without'],
  [/\b(?:values?|worth)\b|(?<=\b(?:most|least) )money\b/gi, 'amount'],
];

/** Undefined if the question can't be answered by a query of a single table. */
function readRequest(question: string): Request | undefined {
  if (beyond.test(question)) return undefined;
  const plain = inOtherWords.reduce((text, [said, meant]) => text.replace(said, meant), question);
  const { period, rest: timeless } = readBarePeriod(plain.replace(fillers, ' '));
  const find = (...patterns: readonly RegExp[]) =>
    patterns.map((pattern) => pattern.exec(timeless)?.groups).find(Boolean);
  const without = find(...excluded)?.excluded;
  if (negation.test(timeless) && !without) return undefined;
  const rest = new RemainingText(timeless.replace(/제외\S*|빼[고면]|뺀|말고|아닌/g, ' '));
  const comparison = takeComparison(rest);
  const ranked = rest.take(top);
  const newest = ranked ? undefined : rest.take(latest);
  const isList = rest.text.search(list) >= 0;
  const isRanked = /^(?:most|least)$/.test(askedOperation(rest.text)?.operation ?? '');
  const some = newest || isList || isRanked ? rest.take(...few) : undefined;
  const each = per.exec(rest.text)?.groups;
  // The grouping also says what the question is about, unless it is a period of time.
  const kept = each?.korean ?? each?.english ?? '';
  if (each) rest.text = rest.text.replace(per, ` ${times.test(kept) ? '' : kept} `);
  const repeated = often[rest.take(regular)?.often?.toLowerCase() ?? ''];
  const isShort = rest.take(lacking, ...(asksWhat.test(rest.text) ? [ordering] : [])) !== undefined;
  const time = isRanked ? rest.take(comparedTime)?.time : undefined;
  const isNumber = rest.take(number) !== undefined;
  const asked = askedOperation(rest.text);
  const { text } = rest;
  // Adds a word that finds the right table, since most tables with amounts contain income.
  const implied = isShort
    ? /\p{Script=Hangul}/u.test(question)
      ? ' 재고'
      : ' stock'
    : asked?.quantity === 'spending'
      ? ' expenses'
      : '';
  const { sought, rest: named } = readSought(asked?.rest ?? text);
  return {
    operation: asked?.operation ?? (ranked ? 'most' : isNumber ? 'count' : undefined),
    quantity: asked?.quantity,
    place: asked?.place,
    period,
    comparison,
    count: Number(ranked?.count ?? ranked?.korean ?? newest?.count ?? some?.count) || undefined,
    per: each?.korean ?? each?.english ?? repeated ?? time,
    isLatest: newest !== undefined,
    isList,
    isShort,
    isWho: /누가|누구|\bwho\b/i.test(text),
    isWhich: /\bwhich\b|어느|어떤|무슨/i.test(text),
    isMany: /많|적은|적게|\bthe (?:most|least)\b(?! expensive)|fewest/i.test(text),
    isSales: /매출|판매액|\b(?:sales|revenue|turnover)\b/i.test(text),
    isAmount: amount.test(text) && !price.test(text),
    counted: find(...counted)?.counted,
    excluded: without,
    sought,
    rest: `${named}${implied}`.replace(list, ' '),
    said: question,
  };
}
