import { z } from 'zod';

/** Answered to `POST /core/code/token`: with it the coding agent calls models in the account's name. */
export const CodeTokenAnswer = z.object({ token: z.string().min(1) });
