import type { DatabaseSync, StatementSync } from 'node:sqlite';

/** Long enough for a second factor or a forgotten password. */
const TIME_LIMIT_MS = 15 * 60 * 1000;

/**
 * Remembers that a Google sign-in was begun here, also when the application has to start again for its
 * result. Any web page can make the link that ends one, so the link counts only while one is awaited.
 */
export class PendingGoogleSignIn {
  readonly #begin: StatementSync;
  readonly #take: StatementSync;

  constructor({ db }: { db: DatabaseSync }) {
    db.exec(`
      CREATE TABLE IF NOT EXISTS pending_google_sign_in (
        id INTEGER PRIMARY KEY CHECK (id = 1),
        started_at INTEGER NOT NULL
      )
    `);
    this.#begin = db.prepare('INSERT OR REPLACE INTO pending_google_sign_in VALUES (1, ?)');
    this.#take = db.prepare('DELETE FROM pending_google_sign_in RETURNING started_at AS startedAt');
  }

  begin(): void {
    this.#begin.run(Date.now());
  }

  /** Whether a sign-in was awaited. It no longer is. */
  take(): 'awaited' | 'expired' | 'none' {
    const row = this.#take.get() as { startedAt: number } | undefined;
    if (!row) return 'none';
    return Date.now() - row.startedAt < TIME_LIMIT_MS ? 'awaited' : 'expired';
  }
}
