import { type Field, nameOf } from '../structure/fields.ts';
import { type Met, NAMED, type NamedTable } from './named-table.ts';

/** So many columns can be read beside a document. */
const MAX_FIELDS = 5;

/**
 * What a found row shows: first what it is called, then what chose it, then what the question names beside that, then
 * whatever else there is room for.
 */
export function chooseFields(
  { table, places, fields }: NamedTable,
  used: readonly Field[],
  isAsked: (word: number) => boolean,
): Field[] {
  const isNamed = ({ met }: { met: Met }) => met.some((one, word) => one >= NAMED && isAsked(word));
  const own = fields.filter(({ path }) => path.length === 0);
  const name = nameOf(table);
  const called =
    own.find(({ column }) => column === name) ??
    own.find(({ column }) => column.isKey) ??
    own.find(({ column }) => column.kind === 'text');
  const names = places.flatMap((place) => {
    const column = nameOf(place.table);
    return column ? { ...place, column } : [];
  });
  const all = [
    ...(called ? [called] : []),
    ...used,
    ...names.filter(isNamed),
    ...fields.filter((field) => !field.column.isKey && isNamed(field)),
    ...names.filter(({ path }) => path.length === 1),
    ...own.filter(({ column }) => !column.isKey && column.kind !== 'other'),
  ];
  return all.filter((field, i) => all.findIndex((one) => isSame(one, field)) === i).slice(0, MAX_FIELDS);
}

/** A table may be led to in several ways: who ordered, and who pays. */
function isSame(a: Field, b: Field): boolean {
  const routeOf = ({ path }: Field) => JSON.stringify(path.map(({ columns, to }) => [columns, to.id]));
  return a.column === b.column && routeOf(a) === routeOf(b);
}
