import { type Field, nameOf } from '../structure/fields.ts';
import { type Met, NAMED, type NamedTable } from './named-table.ts';

/** The most columns that fit into an answer beside a document. */
const MAX_FIELDS = 5;

/**
 * The columns to show for the rows that were found: first the name, then those used by conditions, then others that the
 * question mentions, then any others up to the limit.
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

/** The same column of a table can be reached by different references, such as the customer and the payer of an order. */
function isSame(a: Field, b: Field): boolean {
  const routeOf = ({ path }: Field) => JSON.stringify(path.map(({ columns, to }) => [columns, to.id]));
  return a.column === b.column && routeOf(a) === routeOf(b);
}
