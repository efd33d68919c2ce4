import type { Browser } from 'playwright-core';

interface TraceEvent {
  name: string;
  pid: number;
  tid: number;
  /** Computing time in microseconds. */
  tdur?: number;
  args: { name?: string };
}

/**
 * The milliseconds of the longest task of any page while somebody acts: in it, the page can neither paint nor listen.
 * They are computing time, which hardly changes with what else the machine does.
 */
export async function longestTask(browser: Browser, act: () => Promise<unknown>): Promise<number> {
  const events: TraceEvent[] = [];
  const session = await browser.newBrowserCDPSession();
  session.on('Tracing.dataCollected', ({ value }) => events.push(...(value as unknown as TraceEvent[])));
  await session.send('Tracing.start', {
    transferMode: 'ReportEvents',
    traceConfig: { includedCategories: ['toplevel', '__metadata'] },
  });
  await act();
  const complete = new Promise((resolve) => session.once('Tracing.tracingComplete', resolve));
  await session.send('Tracing.end');
  await complete;
  await session.detach();
  const pages = events.filter(({ name, args }) => name === 'thread_name' && args.name === 'CrRendererMain');
  const tasks = events.filter(
    ({ name, tdur = 0, ...own }) =>
      tdur > 0 &&
      name.endsWith('RunTask') &&
      pages.some(({ pid, tid }) => pid === own.pid && tid === own.tid),
  );
  return Math.max(...tasks.map(({ tdur = 0 }) => tdur)) / 1000;
}
