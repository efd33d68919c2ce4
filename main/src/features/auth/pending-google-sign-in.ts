import { randomUUID } from 'node:crypto';
import type { DatabaseSync, StatementSync } from 'node:sqlite';

/** Long enough for a second factor or a forgotten password. */
const TIME_LIMIT_MS = 15 * 60 * 1000;

interface Row {
  state: string;
  startedAt: number;
}

/**
 * Remembers the Google sign-in that was begun here, also when the application has to start again for its
 * result. Any web page can make the link that ends one, so only one that brings the same state back counts.
 */
export class PendingGoogleSignIn {
  readonly #save: StatementSync;
  readonly #find: StatementSync;
  readonly #delete: StatementSync;

  constructor({ db }: { db: DatabaseSync }) {
    db.exec(`
      CREATE TABLE IF NOT EXISTS awaited_google_sign_in (
        id INTEGER PRIMARY KEY CHECK (id = 1),
        state TEXT NOT NULL,
        started_at INTEGER NOT NULL
      )
    `);
    this.#save = db.prepare('INSERT OR REPLACE INTO awaited_google_sign_in VALUES (1, ?, ?)');
    this.#find = db.prepare('SELECT state, started_at AS startedAt FROM awaited_google_sign_in');
    this.#delete = db.prepare('DELETE FROM awaited_google_sign_in');
  }

  /** Answers the state to send along. A second try shares it: people may go on where they began the first. */
  begin(): string {
    const { state = randomUUID() } = (this.#find.get() as Row | undefined) ?? {};
    this.#save.run(state, Date.now());
    return state;
  }

  /** What a link with this state is the answer to. */
  check(state: string | null): 'awaited' | 'expired' | 'foreign' {
    const row = this.#find.get() as Row | undefined;
    if (!row || row.state !== state) return 'foreign';
    return Date.now() - row.startedAt < TIME_LIMIT_MS ? 'awaited' : 'expired';
  }

  end(): void {
    this.#delete.run();
  }
}
