import type { Page } from 'playwright-core';

/** From here on people notice that the page hangs. */
const LIMIT_MS = 50;
const ROUNDS = 5;

/**
 * How long the page does not show a next frame while somebody acts. It is the middle one of several rounds: what else
 * the machine does is no frame of the page's.
 */
export async function longestFrame(
  page: Page,
  act: () => Promise<void>,
  prepare = async () => {},
): Promise<number> {
  await prepare();
  const longest: number[] = [];
  for (let round = 0; round < ROUNDS; round += 1) {
    const frames = await page.evaluateHandle(() => {
      const watch = { longest: 0, last: performance.now(), isOver: false };
      const look = () => {
        const now = performance.now();
        watch.longest = Math.max(watch.longest, now - watch.last);
        watch.last = now;
        if (!watch.isOver) requestAnimationFrame(look);
      };
      requestAnimationFrame(look);
      return watch;
    });
    await act();
    longest.push(
      await frames.evaluate(async (watch) => {
        await new Promise((resolve) => setTimeout(resolve, 200));
        watch.isOver = true;
        return watch.longest;
      }),
    );
  }
  return Math.round(longest.toSorted((a, b) => a - b)[ROUNDS >> 1] ?? Number.NaN);
}

/** Beside the longest frame of the same page while nobody does anything. */
export function reportFrames(results: Record<string, number> & { idle: number }): void {
  const { idle } = results;
  console.table(
    Object.fromEntries(
      Object.entries(results).map(([name, ms]) => [
        name,
        { 'longest frame ms': ms, 'idle ms': idle, 'limit ms': LIMIT_MS },
      ]),
    ),
  );
  if (Object.values(results).some((ms) => ms - idle >= LIMIT_MS)) process.exitCode = 1;
}
