import { randomUUID } from 'node:crypto';
import type { Database } from '../storage/database.ts';

export interface StoredImage {
  id: string;
  account_id: number;
  filename: string;
  content_type: string;
}

export class ImageStore {
  readonly #sql: Database['sql'];

  constructor({ sql }: Database) {
    this.#sql = sql;
  }

  add(accountId: number, filename: string, contentType: string): string {
    const id = randomUUID();
    this.#sql.run`
      insert into images (id, account_id, filename, content_type)
      values (${id}, ${accountId}, ${filename}, ${contentType})`;
    return id;
  }

  byId(id: string): StoredImage | undefined {
    return this.#sql.get<StoredImage>`select * from images where id = ${id}`;
  }
}
