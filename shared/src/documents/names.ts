/**
 * The form in which names are compared. The same Korean or accented name reaches us both whole and taken apart
 * into letters, as by Finder. Files are opened by the name that their folder gives them, never by this one.
 */
export function comparableName(name: string): string {
  return name.normalize('NFC');
}

/**
 * The form in which names are compared with what is typed: Korean syllables in their letters, so that an
 * unfinished one finds the name already.
 */
export function searchForm(text: string): string {
  return text.normalize('NFKD').toLowerCase();
}
