/** What can be asked of a column. */
export type ColumnKind = 'number' | 'text' | 'date' | 'truth' | 'other';

export interface Column {
  name: string;
  kind: ColumnKind;
  /** As the database writes it, such as "numeric(12,2)". */
  type: string;
  comment: string | null;
  /** Whether it is part of a key. Its numbers are no amounts then. */
  isKey: boolean;
}

/** A foreign key: columns that refer to one row of another table. */
export interface Reference {
  columns: string[];
  /** The id of the other table. */
  table: number;
  foreignColumns: string[];
}

/** A table or a view that the account may read, with the columns that it may. */
export interface Table {
  id: number;
  schema: string;
  name: string;
  comment: string | null;
  columns: Column[];
  /** The names of the columns that tell its rows apart. */
  key: string[];
  references: Reference[];
}

export type Structure = ReadonlyMap<Table['id'], Table>;
