import type { Context } from 'hono';
import type { z } from 'zod';
import { Empty } from '#shared/service-api/answers.ts';

/** Sends only the fields that the schema defines. */
export function reply<Schema extends z.ZodType>(
  c: Context,
  schema: Schema,
  value: z.input<Schema>,
): Response {
  const text = JSON.stringify(schema.parse(value));
  // The compression middleware skips short answers by their Content-Length.
  const headers = { 'Content-Type': 'application/json', 'Content-Length': `${Buffer.byteLength(text)}` };
  return c.body(text, { headers });
}

export function replyEmpty(c: Context): Response {
  return reply(c, Empty, {});
}
