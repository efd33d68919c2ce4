/**
 * They turn the order of letters round, take no place, or look like blanks: a letter of Hangul does, too, and can be the
 * name of a variable. Emoji end with U+FE0F.
 */
const UNSEEN = /[\p{Cc}\p{Cf}\u2028\u2029\u2800]|(?!\uFE0F)\p{Default_Ignorable_Code_Point}|(?! )\p{Zs}/gu;

/** A line that somebody has to judge, with the numbers of those characters in it that can't be seen. */
export function withUnseen(line: string): string {
  return line.replace(UNSEEN, (character) =>
    character === '\t' ? character : `\\u{${character.codePointAt(0)?.toString(16)}}`,
  );
}
