import { z } from 'zod';

export const MAX_INSTRUCTIONS = 4000;

/** What a user wants of every answer, in their own words; empty for nothing. */
export const InstructionsRequest = z.object({ text: z.string().max(MAX_INSTRUCTIONS) });
export type InstructionsRequest = z.infer<typeof InstructionsRequest>;

export const Instructions = z.object({
  text: z.string(),
  /** Says, in the language of the client, what the service can follow of it and what not. */
  remark: z.string().optional(),
});
export type Instructions = z.infer<typeof Instructions>;
