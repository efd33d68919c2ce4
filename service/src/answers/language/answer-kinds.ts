const months = '(Jan|Feb|Mar|Apr|May|Jun|Jul|Aug|Sep|Oct|Nov|Dec)[a-z]*';
const days = '(Mon|Tues|Wednes|Thurs|Fri|Satur|Sun)day';
const number = '(\\d+|one|two|three|four|five|six|seven|eight|nine|ten)';

/** What a question asks for shows in how it asks, and in what its answer looks like. */
const kinds: readonly { asked: RegExp; told: RegExp }[] = [
  {
    asked: /언제|\bwhen\b|what (day|date)/i,
    told: new RegExp(`\\d+월|\\d+일|요일|오전|오후|\\d ${months}|${months} \\d|${days}|\\d ?[ap]m\\b`),
  },
  {
    asked: /며칠|얼마나|얼마마다|기간|how (long|often|soon|fast|quickly)/i,
    told: new RegExp(
      `\\d+\\s?(일|주|달|개월|년|시간|분)|하루|이틀|사흘|${number}( \\w+)? (minute|hour|day|week|month|year)s?|every|\\b\\w+(ly|day)\\b`,
      'i',
    ),
  },
  {
    asked: /왜|이유|\bwhy\b/i,
    told: /때문|탓|원인|이유|[어아여]서\s|because|since|due to|caused?\b/i,
  },
];

/** Tells whether a text could be what the question asks for; when that is open, any text could. */
export function answerTest(question: string): (text: string) => boolean {
  const told = kinds.filter(({ asked }) => asked.test(question)).map((kind) => kind.told);
  return (text) => told.length === 0 || told.some((pattern) => pattern.test(text));
}
