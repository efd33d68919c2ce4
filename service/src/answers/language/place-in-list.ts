import { isStopWord } from './stop-words.ts';

/** Which of several things a question means that were listed before it. */
export interface PlaceInList {
  /** From 1; 0 is the last. */
  place: number;
  /** Whether the question only wants to know which that is. */
  isBare: boolean;
  /** The question about a thing of that name. */
  about(name: string): string;
}

const english = [
  'last',
  'first',
  'second',
  'third',
  'fourth',
  'fifth',
  'sixth',
  'seventh',
  'eighth',
  'ninth',
  'tenth',
];
const korean = ['마지막', '첫', '두', '세', '네', '다섯', '여섯', '일곱', '여덟', '아홉', '열'];
const short = ['', '첫째', '둘째', '셋째', '넷째'];

/** What stands behind it shows that no other noun follows: "the second one", "두 번째는". */
const alone = {
  english: "(?: ones?)?(?:['’]s)?(?: (?:of|among|from|in) (?:them|those|these|(?:that|the) list))?",
  korean: '(?: ?[거것꺼건게])?(?:은|는|이|가|을|를|에|도|에는)?',
};
const forms = [
  new RegExp(
    `\\b(?:the )?(?:(?<name>${english.join('|')})|(?<number>\\d{1,2})(?:st|nd|rd|th))(?<alone>${alone.english})(?![-\\p{L}])`,
    'iu',
  ),
  new RegExp(
    `(?<!\\p{L})(?:(?<short>${short.slice(1).join('|')})|(?:(?<name>${korean.slice(1).join('|')})|(?<number>\\d{1,2})) ?번 ?째|(?<last>마지막)(?= ?[거것꺼건게은는]))(?<alone>${alone.korean})(?!\\p{L})`,
    'u',
  ),
];

/** Words that only point at the list, or ask which thing it is. */
const pointing =
  /(?<!\p{L})(?:그럼|그러면|그리고|그런데|근데|그 ?중(?:에서?)?|이 ?중에서?|그 ?가운데(?:서)?|거기서|여기서|뭐\S*|무엇\S*|누구(?:야|예요|죠|지)?|어[느떤]\S*|알려 ?\S*|말해 ?\S*|보여 ?\S*|and|or|so|but|then|what about|how about|what|which|who|is|are|was|were|show|tell|me|please|it|that|of (?:them|those|these))(?!\p{L})|['’]s(?!\p{L})/giu;

/**
 * "And the second of them?" points at what was listed before it. "The second quarter" and "두 번째 차" are things of their
 * own.
 */
export function readPlaceInList(question: string): PlaceInList | undefined {
  for (const [i, form] of forms.entries()) {
    const found = form.exec(question);
    if (!found) continue;
    const { name = '', number, short: one = '', last, alone } = found.groups ?? {};
    // "Last" by itself is a time.
    if (name.toLowerCase() === 'last' && !alone) continue;
    const after = question.slice(found.index + found[0].length);
    const [next] = /^ \p{L}+/u.exec(after) ?? [];
    if (!alone && next && !isStopWord(next.trim().toLowerCase())) continue;
    const names = i === 0 ? english : korean;
    const place = last ? 0 : Number(number ?? (one ? short.indexOf(one) : names.indexOf(name.toLowerCase())));
    const before = question.slice(0, found.index);
    const isBare = !/[\p{L}\p{N}]/u.test(`${before} ${after}`.replace(pointing, ' '));
    // The answer's language depends on the words outside quotation marks, which should not include the name.
    return { place, isBare, about: (name) => `${before}"${name}"${after}` };
  }
  return undefined;
}
