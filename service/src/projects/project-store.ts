import { HTTPException } from 'hono/http-exception';
import type { Database } from '../storage/database.ts';

export class ProjectStore {
  readonly #sql: Database['sql'];

  constructor({ sql }: Database) {
    this.#sql = sql;
  }

  create(accountId: number, name: string): number {
    const row = this.#sql
      .get`insert into projects (account_id, name) values (${accountId}, ${name}) returning id`;
    return row?.id as number;
  }

  isOwn(accountId: number, projectId: number): boolean {
    return !!this.#sql.get`select 1 from projects where id = ${projectId} and account_id = ${accountId}`;
  }

  ownerOf(projectId: number): number {
    return this.#sql.get`select account_id from projects where id = ${projectId}`?.account_id as number;
  }

  /** Other people's projects are not there. */
  assertOwn(accountId: number, projectId: number): void {
    if (!this.isOwn(accountId, projectId)) throw new HTTPException(404, { message: 'No such project' });
  }
}
