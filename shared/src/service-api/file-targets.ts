import { z } from 'zod';
import { CellRange } from './cell-range.ts';

/** A part of a file that an answer has created. */
export const FilePart = z.discriminatedUnion('kind', [
  /**
   * Text as the preview shows it; white space may differ. The text before and after it tells which one is meant if it
   * occurs several times.
   */
  z.object({
    kind: z.literal('passage'),
    text: z.string().min(1),
    before: z.string(),
    after: z.string(),
  }),
  /** The sheet name is empty for a table without sheets. */
  z.object({ kind: z.literal('cells'), range: CellRange }),
  z.object({ kind: z.literal('slide'), number: z.number().int().positive() }),
]);
export type FilePart = z.infer<typeof FilePart>;

/** What a question asks to change in a created file. Everything else in the file is to stay as it is. */
export const FileTarget = z.object({
  /** The version in which the user has chosen the part. There may be a newer one by now. */
  artifact_id: z.number().int(),
  /** The names of the file and the part, as the user sees them. */
  label: z.string(),
  /** Without it, the whole file. */
  part: FilePart.optional(),
});
export type FileTarget = z.infer<typeof FileTarget>;
