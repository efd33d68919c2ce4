import type { Database } from '../storage/database.ts';

/** What people want of every answer to them. */
export class InstructionStore {
  readonly #sql: Database['sql'];

  constructor({ sql }: Database) {
    this.#sql = sql;
  }

  of(accountId: number): string {
    const row = this.#sql.get`select text from instructions where account_id = ${accountId}`;
    return (row?.text as string) ?? '';
  }

  set(accountId: number, text: string): void {
    this.#sql.run`insert or replace into instructions (account_id, text) values (${accountId}, ${text})`;
  }
}
