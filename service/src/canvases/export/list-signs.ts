/** What stands before the items of nested lists on each level. The editor's style sheet has the same signs. */
export const bullets = ['•', '◦', '▪'] as const;
export const numberings = ['decimal', 'lowerLetter', 'lowerRoman'] as const;

/** The deepest levels look alike. */
export function ofLevel<Sign>(signs: readonly Sign[], level: number): Sign {
  return signs[Math.min(level, signs.length - 1)] as Sign;
}

const LARGEST_ROMAN = 3999;

/** What can't be written in letters stays a number, as in the editor. */
export function numberOn(level: number, number: number): string {
  const numbering = ofLevel(numberings, level);
  if (numbering === 'lowerLetter' && number > 0) return toLetters(number);
  return numbering === 'lowerRoman' && number > 0 && number <= LARGEST_ROMAN ? toRoman(number) : `${number}`;
}

/** After "z" comes "aa". */
function toLetters(number: number): string {
  if (number < 1) return '';
  return toLetters(Math.floor((number - 1) / 26)) + String.fromCharCode(97 + ((number - 1) % 26));
}

const romans = Object.entries({
  m: 1000,
  cm: 900,
  d: 500,
  cd: 400,
  c: 100,
  xc: 90,
  l: 50,
  xl: 40,
  x: 10,
  ix: 9,
  v: 5,
  iv: 4,
  i: 1,
});

function toRoman(number: number): string {
  const [digits, value] = romans.find(([, value]) => value <= number) ?? ['', 0];
  return value > 0 ? digits + toRoman(number - value) : '';
}
