const months = '(Jan|Feb|Mar|Apr|May|Jun|Jul|Aug|Sep|Oct|Nov|Dec)[a-z]*';
const days = '(Mon|Tues|Wednes|Thurs|Fri|Satur|Sun)day';
const number = '(\\d+|one|two|three|four|five|six|seven|eight|nine|ten)';

/** What a question counts in these, its answer mostly does, too; longer times and areas come in several units. */
const countedUnits = ['시간', '개(?!월)', '명', '대'];

/** What a question asks for shows in how it asks, and in what its answer looks like; the first that fits counts. */
const kinds: readonly { asked: RegExp; told: RegExp }[] = [
  {
    asked: /언제|^when|\bwhen (is|are|was|were|do|does|did|will|can|should)\b|what (day|date)/i,
    told: new RegExp(
      `\\d+월|\\d+일|요일|오전|오후|다음 (주|달|해)|next (week|month|year)|\\d ${months}|${months} \\d|${days}|\\d ?[ap]m\\b`,
    ),
  },
  {
    asked:
      /며칠|얼마나 (오래|자주|걸)|얼마마다|기간|how (long|much (longer|notice|time)|often|soon|fast|quickly)/i,
    told: new RegExp(
      `\\d+\\s?(일|주|달|개월|년|시간|분)|하루|이틀|사흘|${number}( \\w+)? (minute|hour|day|week|month|year)s?|every|\\b\\w+(ly|day)\\b`,
      'i',
    ),
  },
  {
    asked: /무게|하중|중량|몇 ?(톤|킬로|kg|그램)|\b(how heavy|weighs?|load|lift|carry)\b/i,
    told: /\d ?(kg|t|g|tons?|tonnes?|lbs?|pounds?|kilograms?)\b|\d ?(톤|킬로|그램)/i,
  },
  {
    asked: /얼마(?!나|마)|값|가격|비용|요금|how much(?! (longer|notice|time))|cost|price/i,
    told: /\d\s?(원|만|천|억|%|p\b)|[£$€]|per cent|\d{3}/,
  },
  { asked: /몇 ?시(?!간)|what time/i, told: /\d시|\d ?[ap]m\b/ },
  { asked: /몇 ?평|면적|넓|how (big|large)/i, told: /\d ?(㎡|m2|평|cm|m\b)|square/ },
  ...countedUnits.map((unit) => ({
    asked: new RegExp(`몇 ?${unit}`),
    told: new RegExp(`[\\d한두세네] ?${unit}`),
  })),
  {
    asked: new RegExp(`몇(?! ?(시|평|${countedUnits.join('|')}))|얼마나|how many`, 'i'),
    told: new RegExp(`\\d|${number}|하나|[한두세네] `, 'i'),
  },
  {
    asked: /도 (돼|되|괜찮|될)|수 있|가능/,
    told: /수 (있|없)|않|안 된|못|금지|마십시오|면 됩?|만 |\b(not|never|may|can|only|must|cannot|free|shall)\b/i,
  },
  { asked: /\bwho(se|m)?\b/i, told: /[a-z] [A-Z][a-z]+|[A-Z][a-z]+ (& )?[A-Z][a-z]+|manager|\d{3} \d{4}/ },
  {
    asked: /왜|이유|\bwhy\b/i,
    told: /때문|탓|원인|이유|[어아여]서\s|because|since|due to|caused?\b/i,
  },
];

const hangul = /\p{Script=Hangul}/u;

/** A total stands among other amounts, which are told apart from it by its name. */
const total = {
  asked: /총(?!무)|합계|다 (합|해서)|(전부|모두) ?(해서 ?)?얼마|\b(total|altogether|in all|sum)\b/i,
  told: /총(?!무)|합계|모두|전부|\b(total|altogether|in all|sum)\b/i,
};

/** Whether a text tells an amount as the sum of others. */
export function namesTotal(text: string): boolean {
  return total.told.test(text);
}

/**
 * Tells whether a text could be what is asked for: it is in the same language and, where the question shows what kind
 * of answer it wants, has one. A question that only goes on from earlier ones asks as the latest of them did.
 */
export function answerTest(questions: readonly string[]): (text: string, heading: string) => boolean {
  const [latest = ''] = questions;
  const isKorean = hangul.test(latest);
  const wantsTotal = total.asked.test(latest);
  const [wanted] = questions.flatMap((question) => kinds.find(({ asked }) => asked.test(question)) ?? []);
  return (text, heading) =>
    hangul.test(text) === isKorean &&
    (!wantsTotal || total.told.test(text)) &&
    (!wanted || wanted.told.test(`${heading} ${text}`));
}
