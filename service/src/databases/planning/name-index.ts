import { termsIn } from '../../answers/language/terms.ts';
import { type Vocabulary, vocabularyOf, type WantedWord } from '../../answers/wanted-words.ts';
import type { Column, Structure, Table } from '../structure/structure.ts';
import { wordsOf } from '../structure/wording.ts';

/** An index of the names of tables and columns, of which a database may have tens of thousands. */
export interface NameIndex {
  vocabulary: Vocabulary;
  /** The tables and columns whose names contain one of the words, by table. */
  namesWith(wanted: readonly WantedWord[]): Map<Table, Set<Table | Column>>;
}

const indexes = new WeakMap<Structure, NameIndex>();

/** Creates the index at the first call for a structure. */
export function nameIndexOf(structure: Structure): NameIndex {
  const index = indexes.get(structure) ?? makeIndex(structure);
  indexes.set(structure, index);
  return index;
}

function makeIndex(structure: Structure): NameIndex {
  const names: string[] = [];
  const places = new Map<string, { table: Table; named: Table | Column }[]>();
  for (const table of structure.values()) {
    for (const named of [table, ...table.columns]) {
      const name = wordsOf(named);
      names.push(name);
      for (const term of new Set(termsIn(name))) {
        const known = places.get(term);
        if (known) known.push({ table, named });
        else places.set(term, [{ table, named }]);
      }
    }
  }
  return {
    vocabulary: vocabularyOf(names),
    namesWith(wanted) {
      const found = new Map<Table, Set<Table | Column>>();
      const terms = new Set(wanted.flatMap(({ forms }) => forms.flatMap((form) => form.terms)));
      for (const { table, named } of [...terms].flatMap((term) => places.get(term) ?? []))
        found.set(table, (found.get(table) ?? new Set()).add(named));
      return found;
    },
  };
}
