import type { Context } from 'hono';
import type { z } from 'zod';
import { Empty } from '#shared/service-api/answers.ts';

/** Answers what the contract describes and nothing beyond it, whatever else the value carries. */
export function reply<Schema extends z.ZodType>(
  c: Context,
  schema: Schema,
  value: z.input<Schema>,
): Response {
  const text = JSON.stringify(schema.parse(value));
  // Short answers are not worth compressing, which only their length tells.
  const headers = { 'Content-Type': 'application/json', 'Content-Length': `${Buffer.byteLength(text)}` };
  return c.body(text, { headers });
}

export function replyEmpty(c: Context): Response {
  return reply(c, Empty, {});
}
