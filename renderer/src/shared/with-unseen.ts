/** They turn the order of letters round, or take no place. */
const UNSEEN = /[\p{Cc}\p{Cf}\u2028\u2029]/gu;

/** A line that somebody has to judge, with the numbers of those characters in it that can't be seen. */
export function withUnseen(line: string): string {
  return line.replace(UNSEEN, (character) =>
    character === '\t' ? character : `\\u{${character.codePointAt(0)?.toString(16)}}`,
  );
}
