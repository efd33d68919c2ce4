import { z } from 'zod';

/** Rows and columns start at 1; the end is inclusive. */
export const CellRange = z.object({
  sheet_name: z.string(),
  row_start: z.number().int(),
  column_start: z.number().int(),
  row_end: z.number().int(),
  column_end: z.number().int(),
});
export type CellRange = z.infer<typeof CellRange>;
