/** The parser's time and stack grow with each level, and no page has room for so many. */
const MOST_LEVELS = 100;

const containers = new RegExp(
  `^[ \\t]*(?:(?:>|(?:[-*+]|\\d{1,9}[.)])(?=[ \\t]))[ \\t]*){${MOST_LEVELS}}`,
  'm',
);
const code = /^\s*(?:`{3}|~{3})/;
/** What opens an emphasis or a link, or closes it. */
const inlineSigns = /((?<!\S)[*_~]+(?=\S)|\[)|(?<=\S)[*_~]+(?!\S)|\]/g;

/** Whether quotations, lists, emphasis or links lie within each other more often than anybody means them to. */
export function isTooDeep(text: string): boolean {
  if (containers.test(text)) return true;
  if (code.test(text)) return false;
  let level = 0;
  for (const [, opening] of text.matchAll(inlineSigns)) {
    level = opening ? level + 1 : Math.max(0, level - 1);
    if (level > MOST_LEVELS) return true;
  }
  return false;
}
