/**
 * Normalises a name for comparison. Korean and accented names exist in composed and decomposed form, for
 * instance from Finder. Never open a file by the result: use the name from its folder.
 */
export function comparableName(name: string): string {
  return name.normalize('NFC');
}

/** Normalises a name for search. Hangul is decomposed, so that an unfinished syllable already matches. */
export function searchForm(text: string): string {
  return text.normalize('NFKD').toLowerCase();
}
