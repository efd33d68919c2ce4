import type { Page } from 'playwright-core';

/** The milliseconds of computing that something makes for the page. What others do on the machine does not count. */
export async function pageWork(page: Page, act: () => Promise<unknown>): Promise<number> {
  const devTools = await page.context().newCDPSession(page);
  await devTools.send('Performance.enable', { timeDomain: 'threadTicks' });
  const taskTime = async () => {
    const { metrics } = await devTools.send('Performance.getMetrics');
    return 1000 * (metrics.find(({ name }) => name === 'TaskDuration')?.value ?? Number.NaN);
  };
  const before = await taskTime();
  await act();
  const work = (await taskTime()) - before;
  await devTools.detach();
  return work;
}
