import { writeSync } from 'node:fs';
import { setImmediate as yieldToEventLoop } from 'node:timers/promises';
import { EventWriter } from '../writer/event-writer.ts';

/**
 * Logs continuously until it is killed, and prints the number of the last event that was flushed. The clock
 * moves from day to day. Arguments: the directory of the stores and a name for this run.
 */

const [dbDir = '', run = ''] = process.argv.slice(2);
const EVENTS_A_DAY = 3000;
const EVENTS_A_FLUSH = 100;
const DAY_MS = 24 * 60 * 60 * 1000;
const start = Date.now();
let sequence = 0;

const writer = new EventWriter({
  dbDir,
  platform: process.platform,
  now: () => start + Math.floor(sequence / EVENTS_A_DAY) * DAY_MS,
  onAdmitted: () => {},
  onDayClosed: () => {},
  reportFailure: async ({ error }) => {
    writeSync(2, `${error.message}\n`);
    process.exit(1);
  },
});

while (true) {
  for (let i = 0; i < EVENTS_A_FLUSH; i++) {
    writer.log({
      level: 'warn',
      channel: 'app',
      module: 'load',
      event: `event_${i}`,
      operationId: run,
      repeatCount: sequence++,
      payload: { text: 'x'.repeat(sequence % 500) },
    });
  }
  await writer.checkRollover();
  await writer.flush();
  writeSync(1, `${sequence}\n`);
  // Resets the rate limit, which this test does not cover.
  if (sequence % 1000 === 0) writer.emitRateLimitSummary();
  await yieldToEventLoop();
}
