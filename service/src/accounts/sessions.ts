import { randomUUID } from 'node:crypto';
import { z } from 'zod';
import type { ServiceSettings } from '../settings/service-settings.ts';
import type { Database } from '../storage/database.ts';
import type { Tokens } from '../storage/tokens.ts';

export interface SessionTokens {
  access_token: string;
  refresh_token: string;
}

const SessionContent = z.object({ session: z.string() });

/** Both tokens name a session that must still be there, so signing out ends them at once. */
export class Sessions {
  readonly #sql: Database['sql'];
  readonly #tokens: Tokens;
  readonly #settings: ServiceSettings;

  constructor({ sql }: Database, tokens: Tokens, settings: ServiceSettings) {
    this.#sql = sql;
    this.#tokens = tokens;
    this.#settings = settings;
  }

  start(accountId: number): Promise<SessionTokens> {
    const session = randomUUID();
    this.#sql.run`insert into sessions (id, account_id) values (${session}, ${accountId})`;
    return this.#issue(session);
  }

  async accountOf(accessToken: string | undefined): Promise<number | undefined> {
    return (await this.#read('access', accessToken))?.accountId;
  }

  /** Whoever signed in with a temporary password may only set another one. */
  isLimited(accountId: number): boolean {
    return this.#sql.get`select 1 from temporary_passwords where account_id = ${accountId}` !== undefined;
  }

  /** Older tokens of the session stay good until they expire: several windows may renew at once. */
  async renew(
    refreshToken: string | undefined,
  ): Promise<{ accountId: number; tokens: SessionTokens } | undefined> {
    const found = await this.#read('refresh', refreshToken);
    return found && { accountId: found.accountId, tokens: await this.#issue(found.session) };
  }

  /** For programs that call models in the account's name, as long as the session lasts. */
  async issueCodeToken({ access_token, refresh_token }: Partial<SessionTokens>): Promise<string | undefined> {
    const found = (await this.#read('access', access_token)) ?? (await this.#read('refresh', refresh_token));
    if (!found || this.isLimited(found.accountId)) return undefined;
    return this.#tokens.issue('code', { session: found.session }, this.#settings.codeTokenSeconds);
  }

  async codeAccountOf(token: string | undefined): Promise<number | undefined> {
    return (await this.#read('code', token))?.accountId;
  }

  async end({ access_token, refresh_token }: Partial<SessionTokens>): Promise<void> {
    const found = (await this.#read('refresh', refresh_token)) ?? (await this.#read('access', access_token));
    if (found) this.#sql.run`delete from sessions where id = ${found.session}`;
  }

  endAllOf(accountId: number): void {
    this.#sql.run`delete from sessions where account_id = ${accountId}`;
  }

  async #issue(session: string): Promise<SessionTokens> {
    const { accessTokenSeconds, refreshTokenSeconds } = this.#settings;
    return {
      access_token: await this.#tokens.issue('access', { session }, accessTokenSeconds),
      refresh_token: await this.#tokens.issue('refresh', { session }, refreshTokenSeconds),
    };
  }

  async #read(purpose: 'access' | 'refresh' | 'code', token: string | undefined) {
    const content = await this.#tokens.read(purpose, SessionContent, token);
    if (!content) return undefined;
    const row = this.#sql.get`select account_id from sessions where id = ${content.session}`;
    return row && { session: content.session, accountId: row.account_id as number };
  }
}
