import type { Page } from 'playwright-core';

/** The milliseconds that a page computes while somebody acts. What others do on the machine does not count. */
export async function workOf(page: Page, act: () => Promise<unknown>): Promise<number> {
  const devTools = await page.context().newCDPSession(page);
  await devTools.send('Performance.enable', { timeDomain: 'threadTicks' });
  const workSoFar = async () => {
    const { metrics } = await devTools.send('Performance.getMetrics');
    return 1000 * (metrics.find(({ name }) => name === 'TaskDuration')?.value ?? Number.NaN);
  };
  const before = await workSoFar();
  await act();
  const work = (await workSoFar()) - before;
  await devTools.detach();
  return work;
}
