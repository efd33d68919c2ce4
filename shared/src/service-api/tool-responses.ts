import { z } from 'zod';

/** What a search for documents answers. */
export const SearchResponse = z.object({
  queries: z.array(z.string()),
  target: z.enum(['content', 'paths']),
  /** Whether a document has to match all queries, or any of them. */
  condition: z.enum(['all', 'any']),
  /** The documents that were searched, where it was not all of the project. */
  documents: z.array(z.string()).optional(),
  /** How many documents match. */
  matched: z.number().int(),
  /** Some of them, in no order of relevance. */
  paths: z.array(z.string()),
});
export type SearchResponse = z.infer<typeof SearchResponse>;

/** What reading a document answers. */
export const ReadResponse = z.object({
  path: z.string(),
  /** The lines that were read, from 1; other documents have pages. */
  start: z.number().int().optional(),
  end: z.number().int().optional(),
  page: z.number().int().optional(),
  /** Whether the document goes on behind it. */
  more: z.boolean(),
  text: z.string(),
});
export type ReadResponse = z.infer<typeof ReadResponse>;

/** What a calculation over a table answers. */
export const CalculationResponse = z.object({
  operation: z.enum(['average', 'sum', 'most', 'least', 'count']),
  /** None where rows are counted. */
  column: z.string().optional(),
  /** The values by which its rows were chosen. */
  conditions: z.array(z.string()),
  value: z.string(),
  /** What went into it: the cells of the column, or the number of rows. */
  cells: z.array(z.string()).optional(),
  rows: z.number().int(),
});
export type CalculationResponse = z.infer<typeof CalculationResponse>;

/** What reading a sheet answers. */
export interface RowsResponse {
  path: string;
  sheet: string;
  /** The first of the rows, from 1. */
  start: number;
  more: boolean;
  rows: string[][];
}

/** The databases that a question can be answered from. */
export interface DatabasesResponse {
  databases: { server: string; name: string }[];
}

/** What is known of a database: its tables, with their columns. */
export interface DatabaseResponse {
  database: string;
  tables: { name: string; columns: string[] }[];
  /** Whether it has more tables. */
  more: boolean;
}

/** What a database answered. */
export interface QueryResponse {
  database: string;
  /** None where no table answers the question. */
  table?: string;
  /** So many rows were found, or calculated with. */
  total?: number;
  value?: string | null;
  /** Some of them. */
  rows?: Record<string, string | null>[];
  statements?: { sql: string; values: readonly unknown[] }[];
}
