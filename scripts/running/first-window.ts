import { once } from 'node:events';
import type { Browser } from 'playwright-core';
import { type LaunchOptions, launchApplication } from './application.ts';
import { attachTo, firstUsablePage, OPEN_TO_ATTACH } from './attach.ts';

interface StartedApplication {
  browser: Browser;
  /** From the start of the process until a person can use the first window. */
  startMs: number;
  stop(): Promise<void>;
}

/** Starts the application and waits for its first window; a start that fails says what it printed. */
export async function startToFirstWindow(
  options: LaunchOptions,
  signal: AbortSignal,
): Promise<StartedApplication> {
  const startedAt = performance.now();
  const application = launchApplication({
    ...options,
    args: [OPEN_TO_ATTACH, ...(options.args ?? [])],
    stdio: 'pipe',
  });
  let output = '';
  for (const stream of [application.stdout, application.stderr]) {
    stream?.setEncoding('utf8').on('data', (text: string) => {
      output += text;
    });
  }
  const exit = once(application, 'exit');
  const stop = async () => {
    application.kill('SIGTERM');
    await exit;
  };
  const endedEarly = exit.then(([code]) => {
    throw new Error(`The application ended before it showed a window (exit code ${code}).`);
  });
  endedEarly.catch(() => {});
  try {
    const browser = await Promise.race([attachTo(options.userData, signal), endedEarly]);
    await Promise.race([firstUsablePage(browser, signal), endedEarly]);
    return { browser, startMs: performance.now() - startedAt, stop };
  } catch (error) {
    await stop();
    throw new Error(`${output}${error instanceof Error ? error.message : error}`);
  }
}
