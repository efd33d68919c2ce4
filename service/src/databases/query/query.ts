import type { AskedPeriod, Period } from '../../answers/language/periods.ts';
import type { Statement } from '../database-session.ts';
import type { Comparison } from '../request/comparisons.ts';
import type { Field } from '../structure/fields.ts';
import type { Column, Table } from '../structure/structure.ts';

/** A condition for rows of a table. */
export type Condition =
  | { kind: 'values'; field: Field; values: string[] /** All but these. */; isExcluded?: boolean }
  /** For too many texts to list: those that contain at least one pattern of each word. */
  | { kind: 'patterns'; field: Field; words: string[][] }
  | { kind: 'number'; field: Field; sign: '=' | Comparison; value: number }
  /** At most the value of another column in the same row, such as the reorder level. */
  | { kind: 'limit'; field: Field; limit: Field }
  | { kind: 'period'; field: Field; period: AskedPeriod };

/** What rows are grouped by. */
export type Grouping =
  /** By equal text. If the text is the name of a referenced row, also by its key, since two may have the same name. */
  | { kind: 'text'; field: Field; identity: readonly Field[] }
  | { kind: 'time'; field: Field; unit: 'day' | 'month' | 'year' };

/** A query of one table that answers a question. */
export interface Query {
  table: Table;
  conditions: Condition[];
  operation: 'rows' | 'count' | 'sum' | 'average' | 'most' | 'least';
  /** The column to calculate with, always one of the table itself. Without it, rows are counted. */
  measure?: Column;
  /** The column with the unit of the measure. Amounts in different units are not added up. */
  unit?: Field;
  grouping?: Grouping;
  /** Counts the different values of these columns instead of the rows. */
  distinct?: Field[];
  /** The columns to show, the most important first. */
  fields: Field[];
  /** The column by which rows are sorted, the latest first. */
  date?: Field;
  /** How many rows or groups are requested. */
  count?: number;
  /** The requested rank among the highest or lowest, from 1. */
  place?: number;
  /** The share of the question that it matches, from 0 to 1, with a bonus if the question counts the table's rows. */
  share: number;
}

export interface Result {
  query: Query;
  /** The actual dates of the period conditions. */
  periods: ReadonlyMap<Condition, Period>;
  /** The number of rows that meet the conditions. */
  total: number;
  /** The result of the calculation; null if no row has a value, or if the units differ. */
  value: string | null;
  unit?: string | null;
  /** The number of groups, if rows are grouped. */
  groups?: number;
  /** The first rows, with the query's fields; or the first groups, with name, value and number of rows. */
  rows: (string | null)[][];
  statements: Statement[];
}
