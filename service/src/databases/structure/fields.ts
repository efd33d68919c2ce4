import type { Column, Reference, Structure, Table } from './structure.ts';

/** One step from a row to the one that it refers to. */
export interface Step extends Reference {
  to: Table;
}

/** A table that is reached from a row by foreign keys. Without steps it is the row's own table. */
export interface Place {
  path: readonly Step[];
  table: Table;
}

/** A column of a table's rows or of the rows that they refer to. */
export interface Field extends Place {
  column: Column;
}

/** The most foreign keys to follow in a row: an order line refers to its order, and that to a customer. */
const MAX_STEPS = 2;
/** The most tables to follow, since some tables have dozens of foreign keys. */
const MAX_PLACES = 40;

/** The tables that are reached by foreign keys, the nearest first. Each row refers to at most one row of each. */
export function placesFrom(structure: Structure, table: Table): Place[] {
  const places: Place[] = [{ path: [], table }];
  for (const { path, table } of places) {
    if (path.length === MAX_STEPS || places.length >= MAX_PLACES) break;
    for (const reference of table.references) {
      const to = structure.get(reference.table);
      if (to && canFollow(table, reference, to))
        places.push({ path: [...path, { ...reference, to }], table: to });
    }
  }
  return places.slice(0, MAX_PLACES);
}

/** Whether the account may read the columns of the foreign key. */
function canFollow(from: Table, { columns, foreignColumns }: Reference, to: Table): boolean {
  const has = (table: Table, names: readonly string[]) =>
    names.every((name) => table.columns.some((column) => column.name === name));
  return has(from, columns) && has(to, foreignColumns);
}

/** The column with the name of a row, if there is one. */
export function nameOf({ columns }: Table): Column | undefined {
  return (
    columns.find(
      ({ kind, name, comment }) =>
        kind === 'text' &&
        /(^|[_\s])(name|title|nm)$|(이름|명|제목)$/i.test(comment ? `${name} ${comment}` : name),
    ) ?? columns.find(({ kind, name }) => kind === 'text' && /(name|title|nm)$/i.test(name))
  );
}

/** What tells the row that others lead to from the rest of its table. */
export function keyOf({ path, table }: Place): Field[] {
  const names = path.at(-1)?.foreignColumns ?? [];
  return table.columns.filter(({ name }) => names.includes(name)).map((column) => ({ path, table, column }));
}
