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

/** What reading a document answers. Lines count from 1. */
export const ReadResponse = z.object({
  path: z.string(),
  start: z.number().int(),
  end: z.number().int(),
  /** Whether the document goes on behind the last line. */
  more: z.boolean(),
  text: z.string(),
});
export type ReadResponse = z.infer<typeof ReadResponse>;
