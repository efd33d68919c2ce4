import type { DatabaseSync } from 'node:sqlite';

/** Extends a table of an earlier version. The definition begins with the column's name. */
export function addColumn(db: DatabaseSync, table: string, definition: string): void {
  const [name] = definition.split(' ');
  const columns = db.prepare(`PRAGMA table_info(${table})`).all();
  if (!columns.some((column) => column.name === name))
    db.exec(`ALTER TABLE ${table} ADD COLUMN ${definition}`);
}
