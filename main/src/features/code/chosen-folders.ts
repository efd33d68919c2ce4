import { isAbsolute } from 'node:path';
import type { DatabaseSync, StatementSync } from 'node:sqlite';
import type { Admission } from '../../core/admission.ts';

/** The folders that the signed-in account has opened to the coding agent. */
export class ChosenFolders {
  readonly #admission: Pick<Admission, 'accountId'>;
  readonly #add: StatementSync;
  readonly #find: StatementSync;
  readonly #recent: StatementSync;
  readonly #setLastUse: StatementSync;

  constructor({ db }: { db: DatabaseSync }, admission: Pick<Admission, 'accountId'>) {
    this.#admission = admission;
    // `last_use` is a counter; null keeps the folder out of the list.
    db.exec(`
      CREATE TABLE IF NOT EXISTS chosen_folder (
        user_id INTEGER NOT NULL,
        folder_path TEXT NOT NULL,
        last_use INTEGER,
        PRIMARY KEY (user_id, folder_path)
      )
    `);
    this.#add = db.prepare('INSERT OR IGNORE INTO chosen_folder (user_id, folder_path) VALUES (?, ?)');
    this.#find = db.prepare('SELECT 1 FROM chosen_folder WHERE user_id = ? AND folder_path = ?');
    this.#recent = db.prepare(`
      SELECT folder_path AS folder FROM chosen_folder WHERE user_id = ? AND last_use IS NOT NULL
      ORDER BY last_use DESC LIMIT ?
    `);
    this.#setLastUse = db.prepare(`
      UPDATE chosen_folder
      SET last_use = CASE WHEN :isListed THEN (SELECT ifnull(max(last_use), 0) + 1 FROM chosen_folder) END
      WHERE user_id = :accountId AND folder_path = :folder
    `);
  }

  add(folder: string): void {
    this.#add.run(this.#admission.accountId, folder);
  }

  has(folder: string): boolean {
    return isAbsolute(folder) && this.#find.get(this.#admission.accountId, folder) !== undefined;
  }

  /** The folders in which the agent was used, the latest first. */
  recent(count: number): string[] {
    return this.#recent.all(this.#admission.accountId, count).map(({ folder }) => folder as string);
  }

  markUsed(folder: string): void {
    this.#setLastUse.run({ isListed: 1, accountId: this.#admission.accountId, folder });
  }

  /** Removes the folder from `recent`. The agent may still work there. */
  unlist(folder: string): void {
    this.#setLastUse.run({ isListed: 0, accountId: this.#admission.accountId, folder });
  }
}
