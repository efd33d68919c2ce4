import type { Context } from 'hono';
import { HTTPException } from 'hono/http-exception';
import { z } from 'zod';
import { parseJson } from '#shared/json/parse-json.ts';

/** Enough for the hashes of 300,000 documents, 35 bytes each. */
const MAX_BODY_BYTES = 10 * 1024 * 1024;

/** Reads the body; answers 413 if it is too large. */
export async function readBytes(c: Context, maxBytes = MAX_BODY_BYTES): Promise<Buffer> {
  const chunks: Uint8Array[] = [];
  let length = 0;
  for await (const chunk of c.req.raw.body ?? []) {
    length += chunk.length;
    if (length <= maxBytes) chunks.push(chunk);
  }
  // Reads the rest as well, because clients only read the answer after sending everything.
  if (length > maxBytes) throw new HTTPException(413, { message: 'The request is too large' });
  return Buffer.concat(chunks);
}

/** Parses and validates a JSON body; answers 422 if it is invalid. */
export async function readBody<Schema extends z.ZodType>(
  c: Context,
  schema: Schema,
  maxBytes?: number,
): Promise<z.output<Schema>> {
  const result = schema.safeParse(parseJson(`${await readBytes(c, maxBytes)}`));
  if (!result.success) throw new HTTPException(422, { message: z.prettifyError(result.error) });
  return result.data;
}

/** A field of a form on one of the service's own pages. */
export async function readField(c: Context, name: string): Promise<string | null> {
  return new URLSearchParams(`${await readBytes(c)}`).get(name);
}

/** Parses and validates the query parameters; answers 422 if they are invalid. */
export function readQuery<Schema extends z.ZodType>(c: Context, schema: Schema): z.output<Schema> {
  const result = schema.safeParse(c.req.query());
  if (!result.success) throw new HTTPException(422, { message: z.prettifyError(result.error) });
  return result.data;
}

/** Ids in paths are numbers; anything else answers 404. */
export function idParam(c: Context, name: string): number {
  const text = c.req.param(name) ?? '';
  if (!/^\d{1,15}$/.test(text)) throw new HTTPException(404, { message: 'Not found' });
  return Number(text);
}
