import type { LanguageCode } from '#shared/i18n/language.ts';
import type { TeamRole, User } from '#shared/service-api/accounts.ts';
import type { Database } from '../storage/database.ts';

export interface Account {
  id: number;
  email: string;
  username: string;
  /** Null for an account that signs in with Google only. */
  password_hash: string | null;
  language: LanguageCode;
  is_email_verified: 0 | 1;
}

export const NEW_PASSWORD_LENGTH = { min: 8, max: 64 };

type NewAccount = Omit<Account, 'id'>;

export class AccountStore {
  readonly #database: Database;
  readonly #sql: Database['sql'];

  constructor(database: Database) {
    this.#database = database;
    this.#sql = database.sql;
  }

  byId(id: number): Account | undefined {
    return this.#sql.get<Account>`select * from accounts where id = ${id}`;
  }

  byEmail(email: string): Account | undefined {
    return this.#sql.get<Account>`select * from accounts where email = ${email}`;
  }

  all(): Account[] {
    return this.#sql.all<Account>`select * from accounts order by id`;
  }

  /** Answers undefined when the address is taken. */
  create({ email, username, password_hash, language, is_email_verified }: NewAccount): Account | undefined {
    return this.#sql.get<Account>`
      insert into accounts (email, username, password_hash, language, is_email_verified)
      values (${email}, ${username}, ${password_hash}, ${language}, ${is_email_verified})
      on conflict do nothing
      returning *`;
  }

  rename(id: number, username: string): void {
    this.#sql.run`update accounts set username = ${username} where id = ${id}`;
  }

  markVerified(id: number): void {
    this.#sql.run`update accounts set is_email_verified = 1 where id = ${id}`;
  }

  setPassword(id: number, passwordHash: string): void {
    this.#sql.run`update accounts set password_hash = ${passwordHash} where id = ${id}`;
    this.#sql.run`delete from temporary_passwords where account_id = ${id}`;
  }

  /** A password that is good for nothing but setting another one, for as long as it lasts. */
  setTemporaryPassword(id: number, passwordHash: string, expiresAt: number): void {
    this.#database.transaction(() => {
      this.setPassword(id, passwordHash);
      this.#sql.run`insert into temporary_passwords (account_id, expires_at) values (${id}, ${expiresAt})`;
    });
  }

  /** Undefined unless the account's password is a temporary one. */
  temporaryPassword(id: number): { isExpired: boolean } | undefined {
    const row = this.#sql.get`select expires_at from temporary_passwords where account_id = ${id}`;
    return row && { isExpired: (row.expires_at as number) <= Date.now() };
  }

  /** The account as clients see it. */
  user(id: number): User {
    const { email, username, is_email_verified } = this.byId(id) as Account;
    const membership = this.#sql.get`select team_id, role from team_members where account_id = ${id}`;
    return {
      id,
      email,
      username,
      is_email_verified: is_email_verified === 1,
      team_plan: membership && {
        team_id: membership.team_id as number,
        my_role: membership.role as TeamRole,
      },
      must_change_password: this.temporaryPassword(id) && NEW_PASSWORD_LENGTH,
    };
  }
}
