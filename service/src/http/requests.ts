import type { Context } from 'hono';
import { HTTPException } from 'hono/http-exception';
import { z } from 'zod';

/** The longest bodies list the documents of a folder: 35 bytes for each of 300,000. */
const MAX_BODY_BYTES = 10 * 1024 * 1024;

/** The request's body; one that would fill the memory is answered with 413. */
export async function readBytes(c: Context): Promise<Buffer> {
  const chunks: Uint8Array[] = [];
  let length = 0;
  for await (const chunk of c.req.raw.body ?? []) {
    length += chunk.length;
    if (length <= MAX_BODY_BYTES) chunks.push(chunk);
  }
  // Read to its end all the same, so that the client gets to see the answer.
  if (length > MAX_BODY_BYTES) throw new HTTPException(413, { message: 'The request is too large' });
  return Buffer.concat(chunks);
}

/** The request's JSON body as the contract has it; anything else is answered with 422. */
export async function readBody<Schema extends z.ZodType>(
  c: Context,
  schema: Schema,
): Promise<z.output<Schema>> {
  const result = schema.safeParse(parseJson(`${await readBytes(c)}`));
  if (!result.success) throw new HTTPException(422, { message: z.prettifyError(result.error) });
  return result.data;
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

/** A field of the form that a page of the service has sent. */
export async function readField(c: Context, name: string): Promise<string | null> {
  return new URLSearchParams(`${await readBytes(c)}`).get(name);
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
