/**
 * The form in which names are compared with what is typed: Korean syllables in their letters, so that an
 * unfinished one finds the name already.
 */
export function searchForm(text: string): string {
  return text.normalize('NFKD').toLowerCase();
}

/** Where the text stands in the name. */
export function findInName(name: string, text: string): [start: number, end: number] | undefined {
  const sought = searchForm(text);
  const foundAt = searchForm(name).indexOf(sought);
  if (sought === '' || foundAt === -1) return undefined;
  let start = 0;
  let end = 0;
  let length = 0;
  for (const character of name) {
    if (length <= foundAt) start = end;
    end += character.length;
    length += searchForm(character).length;
    if (length >= foundAt + sought.length) break;
  }
  return [start, end];
}
