import { setTimeout } from 'node:timers/promises';
import type { Browser } from 'playwright-core';
import { longestTask } from './longest-task.ts';
import { median } from './median.ts';

/** From here on people notice that the page hangs. */
const LIMIT_MS = 50;
const ROUNDS = 5;

/** How long the page keeps its next frame back while somebody acts: the middle one of several rounds. */
export async function longestFrame(
  browser: Browser,
  act: () => Promise<void>,
  prepare = async () => {},
): Promise<number> {
  await prepare();
  const longest: number[] = [];
  for (let round = 0; round < ROUNDS; round += 1) {
    longest.push(
      await longestTask(browser, async () => {
        await act();
        // What follows from it in the page counts as well.
        await setTimeout(200);
      }),
    );
  }
  return Math.round(median(longest));
}

export function reportFrames(results: Record<string, number>): void {
  console.table(
    Object.fromEntries(
      Object.entries(results).map(([name, ms]) => [name, { 'longest frame ms': ms, 'limit ms': LIMIT_MS }]),
    ),
  );
  if (Object.values(results).some((ms) => ms >= LIMIT_MS)) process.exitCode = 1;
}
