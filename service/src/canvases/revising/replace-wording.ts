/** Korean particles that depend on the end of the word before them: after a consonant, and after a vowel. */
const particles: readonly (readonly [closed: string, open: string])[] = [
  ['은', '는'],
  ['이', '가'],
  ['을', '를'],
  ['과', '와'],
  ['으로', '로'],
];

export interface Change {
  start: number;
  end: number;
  text: string;
}

/** Finds the changes that replace a wording in a text, with the Korean particles that fit the new one. */
export function findWording(text: string, from: string, to: string): Change[] {
  const changes: Change[] = [];
  const find = (source: string, wanted: string) => {
    for (let at = source.indexOf(wanted); at >= 0; at = source.indexOf(wanted, at + wanted.length)) {
      if (isWithinNumber(source, at, at + wanted.length)) continue;
      changes.push(withParticle(text, { start: at, end: at + from.length, text: to }, from));
    }
  };
  find(text, from);
  // Without an exact match, letter case is ignored, unless lower case changes the length of the text and so the
  // positions.
  const small = text.toLowerCase();
  if (changes.length === 0 && small.length === text.length) find(small, from.toLowerCase());
  return changes;
}

/** "5" is no part of "15" or "5,000". */
function isWithinNumber(text: string, start: number, end: number): boolean {
  const isDigit = (at: number) => /\d/.test(text[at] ?? '');
  const isCutBefore = isDigit(start) && /\d[.,]?$/.test(text.slice(Math.max(0, start - 2), start));
  return isCutBefore || (isDigit(end - 1) && /^[.,]?\d/.test(text.slice(end, end + 2)));
}

function withParticle(text: string, change: Change, from: string): Change {
  if (!change.text) return withoutBlank(text, change);
  const rest = text.slice(change.end);
  for (const pair of particles) {
    const before = pair[endsOpen(from, pair) ? 1 : 0];
    const after = pair[endsOpen(change.text, pair) ? 1 : 0];
    if (before !== after && new RegExp(`^${before}(?!\\p{L})`, 'u').test(rest)) {
      return { ...change, end: change.end + before.length, text: change.text + after };
    }
  }
  return change;
}

/** If there are spaces on both sides of deleted text, one of them is deleted as well. */
export function withoutBlank(text: string, change: Change): Change {
  const isBetweenBlanks = /(^|\s)$/.test(text.slice(0, change.start)) && text[change.end] === ' ';
  return isBetweenBlanks ? { ...change, end: change.end + 1 } : change;
}

const CONSONANT_L = 8;

/** Whether the word ends in a vowel. Before "로", a final ㄹ counts as one. */
function endsOpen(word: string, [closed]: readonly string[]): boolean {
  const code = (word.codePointAt(word.length - 1) ?? 0) - 0xac00;
  if (code < 0 || code >= 11172) return true;
  const final = code % 28;
  return final === 0 || (closed === '으로' && final === CONSONANT_L);
}
