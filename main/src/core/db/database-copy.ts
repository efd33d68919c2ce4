import { renameSync, rmSync } from 'node:fs';
import { backup, type DatabaseSync, type StatementSync } from 'node:sqlite';
import { areaLog } from '#shared/log/area-log.ts';
import { openVerified } from './open-verified.ts';

const log = areaLog('DB');

const LOOK_EVERY_MS = 1_000;

export const copyOf = (file: string) => file.replace(/(\.db)?$/, '.copy$1');

/** Keeps a copy of a database beside it, at most a moment old, for the day on which the file is damaged. */
export class DatabaseCopy {
  readonly #db: DatabaseSync;
  readonly #file: string;
  readonly #countChanges: StatementSync;
  readonly #timer: NodeJS.Timeout;
  #copiedChanges = -1;
  #copying: Promise<void> | undefined;

  constructor(db: DatabaseSync, file: string) {
    this.#db = db;
    this.#file = copyOf(file);
    this.#countChanges = db.prepare('SELECT total_changes() AS changes');
    this.#timer = setInterval(() => void this.update(), LOOK_EVERY_MS).unref();
    void this.update();
  }

  /** Resolves once the copy has all changes that were made until now, or if it can't be written. */
  async update(): Promise<void> {
    await this.#copying;
    this.#copying ??= this.#copy().finally(() => {
      this.#copying = undefined;
    });
    await this.#copying;
  }

  /** To be called before the database closes. */
  async close(): Promise<void> {
    clearInterval(this.#timer);
    await this.update();
  }

  async #copy(): Promise<void> {
    const next = `${this.#file}.new`;
    try {
      const { changes } = this.#countChanges.get() as { changes: number };
      if (changes === this.#copiedChanges) return;
      rmSync(next, { force: true });
      await backup(this.#db, next);
      // If the file was damaged meanwhile, the copy from before is worth more.
      openVerified(next).close();
      renameSync(next, this.#file);
      this.#copiedChanges = changes;
    } catch (error) {
      log.warn('데이터베이스 사본 저장 실패', error);
    }
  }
}
