import { z } from 'zod';

/** The body of answers without content. */
export const Empty = z.object({});
export type Empty = z.infer<typeof Empty>;

/** The body of all answers other than 2xx. */
export const Failure = z.object({ detail: z.string() });
export type Failure = z.infer<typeof Failure>;
