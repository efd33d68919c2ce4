import type { Field, Step } from '../structure/fields.ts';
import type { Table } from '../structure/structure.ts';

/**
 * Builds the parts of an SQL statement about one table. To prevent injection, everything from a question is bound as a
 * value, and names are quoted and come from the database's own structure. Functions and operators that accept any type
 * have their full names, since users of the database may have defined others of the same names.
 */
export class Composer {
  readonly values: unknown[] = [];
  /** The table, joined with the referenced tables that are used. */
  from: string;
  readonly #aliases = new Map<string, string>();

  constructor(table: Table) {
    this.from = `${quotedTable(table)} t`;
  }

  bind(value: unknown): string {
    this.values.push(value);
    return `$${this.values.length}`;
  }

  column({ path, column }: Field): string {
    let alias = 't';
    let route = '';
    for (const step of path) {
      route += JSON.stringify([step.columns, step.to.id]);
      alias = this.#aliases.get(route) ?? this.#join(route, alias, step);
    }
    return `${alias}.${quoted(column.name)}`;
  }

  #join(route: string, from: string, { columns, foreignColumns, to }: Step): string {
    const alias = `t${this.#aliases.size + 1}`;
    this.#aliases.set(route, alias);
    const pairs = columns.map(
      (name, i) =>
        `${from}.${quoted(name)} operator(pg_catalog.=) ${alias}.${quoted(foreignColumns[i] ?? '')}`,
    );
    this.from += ` left join ${quotedTable(to)} ${alias} on ${pairs.join(' and ')}`;
    return alias;
  }
}

export function quoted(name: string): string {
  return `"${name.replaceAll('"', '""')}"`;
}

export function quotedTable({ schema, name }: Pick<Table, 'schema' | 'name'>): string {
  return `${quoted(schema)}.${quoted(name)}`;
}
