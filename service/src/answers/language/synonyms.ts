import { stemmer } from 'stemmer';
import { synonymGroups } from './synonym-groups.ts';
import { isHangul } from './terms.ts';

const englishGroups = new Map<string, string[][]>();
for (const group of synonymGroups) {
  for (const stem of new Set(group.filter((known) => !isHangul(known)).map((known) => stemmer(known)))) {
    englishGroups.set(stem, [...(englishGroups.get(stem) ?? []), group]);
  }
}

/** Other words for the same. In a compound the rest is kept: "포장기계" is "포장설비", too. */
export function synonymsOf(word: string): string[] {
  const others = isHangul(word) ? koreanSynonyms(word) : (englishGroups.get(stemmer(word)) ?? []).flat();
  return [...new Set(others)].filter((other) => other !== word);
}

function koreanSynonyms(word: string): string[] {
  return synonymGroups.flatMap((group) => {
    // One syllable is part of too many words.
    const [known] = group
      .filter((one) => word === one || (one.length > 1 && isHangul(one) && word.includes(one)))
      .sort((a, b) => b.length - a.length);
    return known ? group.map((other) => (isHangul(other) ? word.replace(known, other) : other)) : [];
  });
}
