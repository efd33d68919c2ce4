import { z } from 'zod';
import { SECTION_BITS } from '../../../../answers/index-file.ts';
import type { Findings } from '../../../../answers/section-choice.ts';
import { asMaterial } from '../../prompt/material.ts';
import type { ShownPassages } from '../../prompt/shown-passages.ts';

/** Of the places that say the same so many are named. */
const MAX_PLACES = 5;
/** Of a passage: rows of hundreds of cells would bury all others. */
const MAX_LETTERS = 1500;

/** Of the headings above it. */
const MAX_ABOVE = 200;

/** Of documents so many are named at once. */
export const MAX_NAMES = 100;

/** Words are only found in the language that they are in, and as they are put there. */
export function searchInput(languages: readonly string[]) {
  const all = new Intl.ListFormat('en').format(languages);
  const translated = languages.length > 1 ? `, and in the other languages: the documents are in ${all}` : '';
  return {
    about: z.string().describe('The words to look for, as the documents may put it'),
    document: z.string().optional().describe('The name of the only one to look in'),
    other_words: z
      .array(z.string())
      .optional()
      .describe(
        `All of \`about\` in other words, such as "age of the wizard" for "age of the mage"${translated}`,
      ),
  };
}

/** What was found as a model reads it, with what the search was worth: any passage has some word by chance. */
export function writeFindings(
  { sections, isTelling, unknown }: Findings,
  passages: ShownPassages,
  nameOf: (documentId?: number) => string,
): string {
  const texts = sections.map((section) => {
    const name = nameOf(section.documentId);
    const places = [section.id, ...section.alike].map((id) => {
      const other = nameOf(Math.floor(id / 2 ** SECTION_BITS));
      return `${other === name ? '' : `${other}, `}section ${id % 2 ** SECTION_BITS}`;
    });
    const [first, ...others] = places.slice(0, MAX_PLACES);
    const more = places.length > MAX_PLACES ? ' and others' : '';
    const same = others.length > 0 ? `; the same in ${others.join('; ')}${more}` : '';
    // The month of a table, say, may stand far above.
    const [beginning] = section.passages;
    const above = beginning?.isHeading ? '' : beginning?.under.slice(0, MAX_ABOVE);
    const text = passages.show(section, name, MAX_LETTERS);
    return asMaterial(`${name}, ${first}${same}`, above ? `(under "${above}")\n${text}` : text);
  });
  const words = unknown.map((word) => `"${word}"`).join(', ');
  if (words) texts.unshift(`Found nowhere: ${words}. Look for \`other_words\` that mean the same.`);
  if (sections.length === 0) texts.unshift('No passage says anything about this.');
  else if (!isTelling) texts.unshift('No passage says all of this; these come closest.');
  return texts.join('\n');
}

/** The names of documents, of which there are `count`. */
export function writeNames(
  names: readonly string[],
  { words, hasAll, count }: { words: readonly string[]; hasAll: boolean; count: number },
): string {
  const texts = [`There are ${count} documents.`];
  if (names.length === 0) texts.push('None has any of the words in its name.');
  else if (words.length > 0)
    texts.push(
      hasAll ? 'These have all of the words in their names:' : 'None has all of the words; some have:',
    );
  if (names.length > 0) texts.push(asMaterial('names', names.slice(0, MAX_NAMES).join('\n')));
  if (names.length > MAX_NAMES) texts.push('There are more: ask for words in their names.');
  return texts.join('\n');
}
