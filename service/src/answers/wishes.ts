import type { LanguageCode } from '#shared/i18n/language.ts';

/** How somebody wants answers to be, apart from what they say. */
export interface Wishes {
  length?: 'short' | 'full';
  /** That of the sentences around quotations, which stay as they are. */
  language?: LanguageCode;
  /** In which calculated amounts of money are told: 1000 for thousands, 1 for all their digits. */
  unit?: number;
}

type Form<Value> = readonly [RegExp, Value];

/** The first that fits counts. */
const lengths: readonly Form<Wishes['length']>[] = [
  [/\b(?:in (?:more |full |great )?detail|detailed|at length|thorough(?:ly)?)\b|자세[히한]|상세/i, 'full'],
  [
    /(?<!(?:\bnot|n['’]t|\bnever)\b[^.]{0,12})\b(?:brief(?:ly)?|short|concise(?:ly)?|succinct(?:ly)?|to the point|in one sentence)\b/i,
    'short',
  ],
  [/짧게|짧은|간단[히하]|간략|간결|요점만|한 문장/, 'short'],
];

const answering = '\\b(?:answer|reply|respond|write|speak|talk|explain)\\w*\\b[^.!?\\n]{0,40}\\bin ';
const languages: readonly Form<LanguageCode>[] = [
  [new RegExp(`${answering}English\\b`, 'i'), 'en'],
  [new RegExp(`${answering}Korean\\b`, 'i'), 'ko'],
  [/영어로 [^.!?\n]{0,12}(?:답|대답|써|쓰|적|말|알려|설명)/, 'en'],
  [/(?:한국어|한글|우리말)로 [^.!?\n]{0,12}(?:답|대답|써|쓰|적|말|알려|설명)/, 'ko'],
];

const inUnits = (name: string) => new RegExp(`\\b(?:in|to)(?: the nearest| units of an?)? ${name}s?\\b`, 'i');
const inKoreanUnits = (name: string) =>
  new RegExp(`(?<![천백십만])${name} ?(?:원|달러|유로|파운드|엔)? ?단위`);
const units: readonly Form<number>[] = [
  [inUnits('ten[- ]thousand'), 1e4],
  [inUnits('thousand'), 1e3],
  [inUnits('hundred[- ]million'), 1e8],
  [inUnits('million'), 1e6],
  [inUnits('billion'), 1e9],
  [inKoreanUnits('천'), 1e3],
  [inKoreanUnits('만'), 1e4],
  [inKoreanUnits('백만'), 1e6],
  [inKoreanUnits('천만'), 1e7],
  [inKoreanUnits('억'), 1e8],
  [inKoreanUnits('십억'), 1e9],
  [/\b(?:exact(?:ly)?|in full|to the (?:penny|cent))\b|정확[한히하]|(?<![천만억] ?)원 ?단위/i, 1],
];

/** Reads them out of what somebody has written; there may be much else in it. */
export function readWishes(text: string): Wishes {
  const first = <Value>(forms: readonly Form<Value>[]) => forms.find(([form]) => form.test(text))?.[1];
  return { length: first(lengths), language: first(languages), unit: first(units) };
}

/** What standing instructions want of the answer to a question, which may want it otherwise. */
export function wishesFor(question: string, instructions: string): Wishes {
  const standing = readWishes(instructions);
  const asked = readWishes(question);
  return {
    length: standing.length && (asked.length ?? standing.length),
    language: standing.language && (asked.language ?? standing.language),
    unit: standing.unit && (asked.unit ?? standing.unit),
  };
}
