import { mkdirSync } from 'node:fs';
import { dirname } from 'node:path';
import { DatabaseSync } from 'node:sqlite';

const LONGEST_TURN_MS = 600_000;

/**
 * Waits until no other process has its turn at the file. SQLite's lock, because the system releases it also when a
 * process dies.
 */
export function takeTurn(file: string): Disposable {
  mkdirSync(dirname(file), { recursive: true });
  const lock = new DatabaseSync(file, { timeout: LONGEST_TURN_MS });
  lock.exec('begin exclusive');
  return { [Symbol.dispose]: () => lock.close() };
}
