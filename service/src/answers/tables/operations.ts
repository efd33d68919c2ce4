import { readPeriod } from '../language/periods.ts';
import { questionWords } from '../language/question-words.ts';

export type Operation = 'average' | 'sum' | 'most' | 'least' | 'count';

export interface AskedOperation {
  operation: Operation;
  /** What is compared, where the question says it with the same word: "cheapest" asks for prices. */
  quantity?: 'price' | 'weight' | 'amount' | 'spending';
  /** "The second cheapest": which of them is meant, from 1. */
  place?: number;
  /** The question without the words that ask for a calculation. */
  rest: string;
}

const most = '(?:제일|젤|가장|최고로?)';
const least = '(?:제일|젤|가장|최저로?)';

/** Each with what the question says where the first is meant. */
const places: readonly (readonly [RegExp, string])[] = [
  [/(?<name>[두세네]|\d{1,2}) ?번 ?째로/, '가장'],
  [
    /\b(?:the )?(?<name>second|third|fourth|\d{1,2}(?=nd|rd|th))(?:nd|rd|th)?[- ](?=(?:most|least|\p{L}{3,}est)\b)/iu,
    'the ',
  ],
];
const names = ['두 second', '세 third', '네 fourth'];

/** The first that fits counts. */
const operations: readonly (readonly [RegExp, Operation, AskedOperation['quantity']?])[] = [
  [/평균(?:적으로|[은는이을])?|\b(?:on )?average\b|\bavg\b\.?|\bmean (?=\w)/i, 'average'],
  [new RegExp(`${most} ?비[싼쌌싸]\\S*|\\b(?:most expensive|dearest|priciest)\\b`, 'i'), 'most', 'price'],
  [new RegExp(`${least} ?(?:싼|쌌|싸|저렴)\\S*|\\b(?:cheapest|least expensive)\\b`, 'i'), 'least', 'price'],
  [new RegExp(`${most} ?무거\\S*|\\bheaviest\\b`, 'i'), 'most', 'weight'],
  [new RegExp(`${least} ?가벼\\S*|\\blightest\\b`, 'i'), 'least', 'weight'],
  [
    new RegExp(
      `${most} ?(?:많|높|큰|컸|크|긴|길)\\S*|최고|최대|\\b(?:highest|longest|largest|biggest|greatest|maximum)\\b|(?<!\\bat )\\bthe most\\b`,
      'i',
    ),
    'most',
  ],
  [
    new RegExp(
      `${least} ?(?:적|낮|작|짧)\\S*|최저|최소|\\b(?:lowest|shortest|smallest|fewest|minimum)\\b|(?<!\\bat )\\bthe least\\b`,
      'i',
    ),
    'least',
  ],
  [
    new RegExp(
      [
        '(?:(?:사는|구입하는|구매하는|쓰는) ?데 ?)?(?:돈을? ?)?얼마(?:나|를)? ?(?:썼|쓴|지출했|지출하|들었|들인|냈)\\S*',
        '\\bhow much(?: money)? (?:did|have|had|do|has) (?:we|they|you|i) (?:spen[dt]|pay|paid)(?: (?:on|for))?\\b',
        '\\bwhat (?:did|have) (?:we|i) spen[dt](?: on)?\\b',
        '\\bhow much(?: money)? (?:was|is|has been|have been|had been|got) spent(?: on)?\\b',
        '\\bhow much(?: money)? (?:went|has gone) (?:on|into)\\b',
        '\\bspen(?:t|ding) on\\b',
      ].join('|'),
      'i',
    ),
    'sum',
    'spending',
  ],
  [
    /합계|총액|총합|총(?=\s|\d)|(?:다|모두|전부) ?(?:(?:합|더|해서?|얼마)\S*|몇 ?\S+)|합치\S*|합쳐\S*|합하\S*|합해\S*|더하\S*|\b(?:in total|total|altogether|in all|sum|together)\b/i,
    'sum',
  ],
  [/몇 ?(?:개(?!월)|대|권|마리|통|병|장)/, 'count', 'amount'],
  [/몇 ?(?:건|번|명|회|곳|군데|가지|종류?)|\bhow many\b/i, 'count'],
];

/** "The second cheapest" asks as "the cheapest" does, but for another place. */
function readPlace(question: string): { place?: number; question: string } {
  for (const [form, first] of places) {
    const name = form.exec(question)?.groups?.name?.toLowerCase();
    if (!name) continue;
    const known = names.findIndex((one) => one.split(' ').includes(name));
    return { place: known < 0 ? Number(name) : known + 2, question: question.replace(form, first) };
  }
  return { question };
}

/** Tells what a question wants to have calculated; undefined where it asks for no such thing. */
export function askedOperation(asked: string): AskedOperation | undefined {
  const { place, question } = readPlace(asked);
  const all = operations.filter(([asked]) => asked.test(question));
  const [found] = all;
  // "Shelf A" would read as all shelves, since a small "a" says nothing.
  if (!found || /(?<=\S )[ADMST]\b(?!['’])/.test(question)) return undefined;
  // "The highest average" compares averages of groups.
  if (found[1] === 'average' && all.some(([, other]) => other === 'most' || other === 'least'))
    return undefined;
  const [, operation, quantity] = found;
  // "How many are there in total" asks in two ways.
  const rest = operations
    .reduce((text, [asked]) => text.replace(asked, ' '), question)
    // In small letters the month is a word that says nothing.
    .replace(/(?<=\S )May\b/g, '5월');
  // "How much did we spend in March?" is about all that was spent.
  const isOfAll = quantity === 'spending' && questionWords(readPeriod(rest).rest).length === 0;
  const spent = /\p{Script=Hangul}/u.test(asked) ? ' 지출' : ' expenses';
  return { operation, quantity, place, rest: isOfAll ? rest + spent : rest };
}
