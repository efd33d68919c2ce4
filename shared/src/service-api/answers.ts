import { z } from 'zod';

/** Every answer has a JSON body; where there is nothing to say, it is this one. */
export const Empty = z.object({});
export type Empty = z.infer<typeof Empty>;

/** The body of every answer outside 2xx. */
export const Failure = z.object({ detail: z.string() });
export type Failure = z.infer<typeof Failure>;
