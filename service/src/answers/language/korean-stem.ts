/**
 * What can follow a verb, or a noun of one syllable. A single consonant closes the syllable before it, as in
 * "고친", which is "고치" and "ㄴ".
 */
const endings = `
  다 ㄴ다 는다 ㅂ니다 습니다 ㅂ니까 습니까 십니까 세요 으세요 십시오 으십시오 시면 으시면 신 으신
  면 으면 려면 으려면 려고 으려고 러 으러 고 고서 고는 거나 든지 든 지만 지 지요 죠 지는 지도 지를 자 자마자
  는데 ㄴ데 은데 는데도 는지 ㄴ지 은지 ㄹ지 을지 는가 ㄴ가 은가 는가요 ㄴ가요 은가요 던 는 은 ㄴ 을 ㄹ ㄹ까 을까 ㄹ까요 을까요
  ㄹ게 ㄹ래 ㄹ수록 을수록 ㅁ 음 기 기로 기는 기를 기에 나 나요 니 냐 네 네요 게 도록 며 으며 면서 으면서 므로 으므로
  아 어 여 아서 어서 여서 아도 어도 여도 아야 어야 여야 아요 어요 여요 아라 어라 서 도 야 야지 요 라 라고
  ㄴ대 는대 ㄴ대요 는대요 대 더라 던데 길래 ㄴ다고 는다고 다고 다는
  ㄹ때 을때 ㄹ때는 을때는 ㄹ거 을거 는거 ㄴ거 은거 는건 ㄴ건 는게 ㄴ게 는법 는곳 ㄹ수 을수 ㄹ려면 ㄹ려고
  이 가 를 의 에 만 로 으로 에서 에게 까지 부터 에는 에도 에만 이나 이라 이랑 랑 들 들이 들은`;

const finals: Record<string, string> = { ㄴ: '\u11ab', ㄹ: '\u11af', ㅁ: '\u11b7', ㅂ: '\u11b8' };

const alternatives = endings
  .trim()
  .split(/\s+/)
  .map((ending) => ending.replace(/^[ㄴㄹㅁㅂ]/, (letter) => finals[letter] ?? letter).normalize('NFD'));

/** The past and other marks between a verb and its ending: "끝났어", "받았나", "하겠습니다". */
const marks = `(?:${['았', '었', '였', '겠'].map((mark) => mark.normalize('NFD')).join('|')}|\u11bb)`;

const inflected = new RegExp(`^(..+?)${marks}?(?:${alternatives.join('|')})?$`, 'su');

const vowelOf = (syllable: string) => syllable.normalize('NFD').charAt(1);

/** Vowels that a verb and its ending share: "고쳐" is "고치어", "나와" is "나오아". */
const shared = new Map(
  ['여이', '와오', '워우', '왜외', '어으'].map(([both = '', own = '']) => [vowelOf(both), vowelOf(own)]),
);

/** What the forms of a Korean word have in common: "고치" for "고친다", "고쳐야" and "고치면". */
export function koreanStem(word: string): string {
  const stem = inflected.exec(word.normalize('NFD'))?.[1];
  if (!stem) return word;
  const last = stem.slice(-1);
  // "무겁다" becomes "무거워", but "집에" comes from "집".
  const end = last === finals.ㅂ && stem.length > 3 ? '우' : (shared.get(last) ?? last);
  return `${stem.slice(0, -1)}${end}`.normalize('NFC').replace(/해$/, '하');
}
