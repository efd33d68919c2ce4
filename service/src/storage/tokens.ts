import { randomBytes } from 'node:crypto';
import { sign, verify } from 'hono/jwt';
import type { z } from 'zod';
import type { Database } from './database.ts';

/** Signed tokens with content and expiry. Each is valid for one purpose only. */
export class Tokens {
  readonly #key: string;

  constructor({ sql }: Database) {
    sql.run`insert or ignore into secrets values ('token-key', ${randomBytes(32).toString('base64url')})`;
    this.#key = sql.get`select value from secrets where name = 'token-key'`?.value as string;
  }

  issue(purpose: string, content: Record<string, unknown>, lifetimeSeconds: number): Promise<string> {
    const expiry = Math.floor(Date.now() / 1000) + lifetimeSeconds;
    return sign({ ...content, aud: purpose, exp: expiry }, this.#key, 'HS256');
  }

  /** The content of a valid token, otherwise undefined. */
  read<Schema extends z.ZodType>(
    purpose: string,
    schema: Schema,
    token = '',
  ): Promise<z.output<Schema> | undefined> {
    return this.check(purpose, schema, token).catch(() => undefined);
  }

  /** Rejects with an error of hono, such as `JwtTokenExpired`. */
  async check<Schema extends z.ZodType>(
    purpose: string,
    schema: Schema,
    token: string,
  ): Promise<z.output<Schema>> {
    return schema.parse(await verify(token, this.#key, { alg: 'HS256', aud: purpose }));
  }
}
