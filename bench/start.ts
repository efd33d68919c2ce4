import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium } from 'playwright-core';
import { build } from '#scripts/lib/build.ts';
import { ensureChromium } from '#scripts/lib/chromium.ts';
import { startService } from '#scripts/lib/service.ts';
import { BUILT_PROGRAM } from '#scripts/running/application.ts';
import { startToFirstWindow } from '#scripts/running/first-window.ts';

/** The time to a first window that can be used, beside the same browser opening an empty page. */

const STARTS = 7;
const LIMIT = 2;

const executablePath = ensureChromium();
await build();
const folder = mkdtempSync(join(tmpdir(), 'torvan-start-bench-'));
const service = await startService(join(folder, 'service'));
try {
  const starts: { emptyPage: number; firstWindow: number }[] = [];
  // In turns, so that what else the machine does meets both.
  for (let start = 0; start < STARTS; start += 1) {
    starts.push({ emptyPage: await openEmptyPage(), firstWindow: await openFirstWindow() });
  }
  const times = median(starts.map(({ emptyPage, firstWindow }) => firstWindow / emptyPage));
  console.table({
    start: {
      'first window ms': Math.round(median(starts.map(({ firstWindow }) => firstWindow))),
      'empty page ms': Math.round(median(starts.map(({ emptyPage }) => emptyPage))),
      times: Math.round(times * 100) / 100,
      'limit times': LIMIT,
    },
  });
  if (times >= LIMIT) process.exitCode = 1;
} finally {
  await service.stop();
  rmSync(folder, { recursive: true, force: true });
}

async function openEmptyPage(): Promise<number> {
  const startedAt = performance.now();
  const context = await chromium.launchPersistentContext(mkdtempSync(join(folder, 'browser-')), {
    executablePath,
  });
  await context.pages()[0]?.evaluate(() => 1);
  const time = performance.now() - startedAt;
  await context.close();
  return time;
}

async function openFirstWindow(): Promise<number> {
  const application = await startToFirstWindow(
    {
      userData: mkdtempSync(join(folder, 'application-')),
      settings: { apiBaseUrl: service.address, autoUpdateEnabled: false },
      env: { TORVAN_HEADLESS: '1' },
      program: BUILT_PROGRAM,
    },
    AbortSignal.timeout(30_000),
  );
  await application.stop();
  return application.startMs;
}

function median(values: number[]): number {
  return values.toSorted((a, b) => a - b)[values.length >> 1] ?? Number.NaN;
}
