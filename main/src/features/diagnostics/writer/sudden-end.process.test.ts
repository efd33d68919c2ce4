import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { setTimeout as delay } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { expect, test } from 'vitest';
import { openDailyLogDb } from '../store/daily-log-db.ts';
import { createTempDirectory } from '../testing/temp-directory.ts';

const program = fileURLToPath(new URL('../testing/writer-under-load.ts', import.meta.url));

/** DIAGNOSTICS_KILLS asks for more than the everyday number. */
const kills = Number(process.env.DIAGNOSTICS_KILLS) || 15;
const LANES = 5;

test(`${kills} kills under load lose nothing that was flushed`, {
  timeout: 5000 + kills * 1000,
}, async () => {
  const lanes = Array.from({ length: LANES }, async (_, lane) => {
    const dbDir = createTempDirectory();
    const flushed = new Map<string, number>();
    // Each lane goes on in the stores that its last end left behind.
    for (let round = lane; round < kills; round += LANES) {
      flushed.set(`run-${round}`, await runUntilKilled(dbDir, `run-${round}`));
      expect(countStored(dbDir, flushed)).toEqual(flushed);
    }
  });
  // Also after a failure no lane may leave a process behind.
  const results = await Promise.allSettled(lanes);
  expect(results.filter(({ status }) => status === 'rejected')).toEqual([]);
});

/** Answers how many events the process had flushed when it was killed. */
async function runUntilKilled(dbDir: string, run: string): Promise<number> {
  const child = spawn(process.execPath, [program, dbDir, run], { stdio: ['ignore', 'pipe', 'inherit'] });
  const exited = once(child, 'close');
  let output = '';
  child.stdout.setEncoding('utf8').on('data', (text: string) => {
    output += text;
  });
  await Promise.race([once(child.stdout, 'data'), exited]);
  await delay(Math.random() * 250);
  child.kill('SIGKILL');
  const [, signal] = await exited;
  expect(signal).toBe('SIGKILL');
  // The last line may have been cut off.
  return Number(output.split('\n').at(-2));
}

/** Opens every store as the next start would, and counts the events up to those that were flushed. */
function countStored(dbDir: string, flushed: ReadonlyMap<string, number>): Map<string, number> {
  const stored = new Map([...flushed.keys()].map((run) => [run, 0]));
  for (const name of readdirSync(dbDir).filter((name) => name.endsWith('.db'))) {
    const dbPath = join(dbDir, name);
    openDailyLogDb({ dbPath }).close();
    using db = new DatabaseSync(dbPath, { readOnly: true });
    expect(db.prepare('PRAGMA integrity_check').get()).toEqual({ integrity_check: 'ok' });
    const count = db.prepare(
      'SELECT count(*) AS count FROM log_events WHERE operation_id = ? AND repeat_count < ?',
    );
    for (const [run, limit] of flushed) {
      stored.set(run, (stored.get(run) ?? 0) + Number(count.get(run, limit)?.count));
    }
  }
  return stored;
}
