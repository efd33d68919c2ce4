export type Operation = 'average' | 'sum' | 'most' | 'least' | 'count';

export interface AskedOperation {
  operation: Operation;
  /** What is compared, where the question says it with the same word: "cheapest" asks for prices. */
  quantity?: 'price' | 'weight' | 'amount' | 'spending';
  /** The question without the words that ask for a calculation. */
  rest: string;
}

const most = '(?:제일|가장|최고로?)';
const least = '(?:제일|가장|최저로?)';

/** The first that fits counts. */
const operations: readonly (readonly [RegExp, Operation, AskedOperation['quantity']?])[] = [
  [/평균(?:적으로|[은는이을])?|\b(?:on )?average\b|\bmean (?=\w)/i, 'average'],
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
    /(?:(?:사는|구입하는|구매하는|쓰는) ?데 ?)?(?:돈을? ?)?얼마(?:나|를)? ?(?:썼|쓴|지출했|지출하|들었|들인|냈)\S*|\bhow much(?: money)? (?:did|have|had|do) (?:we|they|you|i) (?:spen[dt]|pay|paid)(?: (?:on|for))?\b/i,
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

/** Tells what a question wants to have calculated; undefined where it asks for no such thing. */
export function askedOperation(question: string): AskedOperation | undefined {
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
  return { operation, quantity, rest };
}
