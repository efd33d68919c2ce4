import type { StatementSync } from 'node:sqlite';
import type { LocalDatabase } from '../db/local-database.ts';

/** The `config` table: one JSON value per key. */
export class ConfigRepository {
  readonly #select: StatementSync;
  readonly #upsert: StatementSync;

  constructor({ db }: Pick<LocalDatabase, 'db'>) {
    db.exec('CREATE TABLE IF NOT EXISTS config (key TEXT PRIMARY KEY, value TEXT NOT NULL)');
    this.#select = db.prepare('SELECT value FROM config WHERE key = ?');
    this.#upsert = db.prepare(
      'INSERT INTO config (key, value) VALUES (?, ?) ON CONFLICT (key) DO UPDATE SET value = excluded.value',
    );
  }

  get(key: string): string | null {
    const row = this.#select.get(key) as { value: string } | undefined;
    return row?.value ?? null;
  }

  set(key: string, text: string): void {
    this.#upsert.run(key, text);
  }
}
