import type { AskedPeriod, Period } from '../../answers/language/periods.ts';
import type { Statement } from '../database-session.ts';
import type { Comparison } from '../request/comparisons.ts';
import type { Field } from '../structure/fields.ts';
import type { Column, Table } from '../structure/structure.ts';

/** What chooses rows of a table. */
export type Condition =
  | { kind: 'values'; field: Field; values: string[] /** All but these. */; isExcluded?: boolean }
  /** More texts than can be listed: those that hold one pattern of each word. */
  | { kind: 'patterns'; field: Field; words: string[][] }
  | { kind: 'number'; field: Field; sign: '=' | Comparison; value: number }
  /** No more than another column of the row says: what has to be ordered again. */
  | { kind: 'limit'; field: Field; limit: Field }
  | { kind: 'period'; field: Field; period: AskedPeriod };

/** What rows are put together by. */
export type Grouping =
  /** By the same text, and where that is the name of another row by the key of that row, too. */
  | { kind: 'text'; field: Field; identity: readonly Field[] }
  | { kind: 'time'; field: Field; unit: 'day' | 'month' | 'year' };

/** What a question asks of a table, to be answered by the database itself. */
export interface Query {
  table: Table;
  conditions: Condition[];
  operation: 'rows' | 'count' | 'sum' | 'average' | 'most' | 'least';
  /** What is added up or compared; without one, rows are counted. Always a column of the table itself. */
  measure?: Column;
  /** What the measure is counted in, row by row: pounds and won don't add up. */
  unit?: Field;
  grouping?: Grouping;
  /** Not the rows are counted, but how many different ones of these they have. */
  distinct?: Field[];
  /** What the rows show, the most telling first. */
  fields: Field[];
  /** The time of a row, by which the latest come first. */
  date?: Field;
  /** So many rows or groups are wanted. */
  count?: number;
  /** Which of the highest or lowest is meant, from 1. */
  place?: number;
  /** How much of the question it meets, from 0 to 1, and more where it is the likeliest of several. */
  share: number;
}

export interface Result {
  query: Query;
  /** The times of its conditions, as they were understood. */
  periods: ReadonlyMap<Condition, Period>;
  /** So many rows meet the conditions. */
  total: number;
  /** Calculated over all of them; null where none has a value, or they are counted in different units. */
  value: string | null;
  unit?: string | null;
  /** How many groups there are, where rows are put together. */
  groups?: number;
  /** Some of the rows, with the cells of the query's fields; or of the groups, with name, value and number of rows. */
  rows: (string | null)[][];
  statements: Statement[];
}
