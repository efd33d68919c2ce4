import type { Context } from 'hono';
import { HTTPException } from 'hono/http-exception';
import { z } from 'zod';

/** The request's JSON body as the contract has it; anything else is answered with 422. */
export async function readBody<Schema extends z.ZodType>(
  c: Context,
  schema: Schema,
): Promise<z.output<Schema>> {
  const result = schema.safeParse(await c.req.json().catch(() => undefined));
  if (!result.success) throw new HTTPException(422, { message: z.prettifyError(result.error) });
  return result.data;
}

/** The parameters after the address's question mark, likewise. */
export function readQuery<Schema extends z.ZodType>(c: Context, schema: Schema): z.output<Schema> {
  const result = schema.safeParse(c.req.query());
  if (!result.success) throw new HTTPException(422, { message: z.prettifyError(result.error) });
  return result.data;
}

/** Ids in paths are numbers; with any other text there is nothing to find. */
export function idParam(c: Context, name: string): number {
  const text = c.req.param(name) ?? '';
  if (!/^\d{1,15}$/.test(text)) throw new HTTPException(404, { message: 'Not found' });
  return Number(text);
}
