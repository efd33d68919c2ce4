import { once } from 'node:events';
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Browser } from 'playwright-core';
import { build } from '../lib/build.ts';
import { ensureChromium } from '../lib/chromium.ts';
import { projectRoot } from '../lib/project.ts';
import { startService } from '../lib/service.ts';
import { ensureElectron, launchApplication, runsOnElectron } from '../running/application.ts';
import { windowTypeOf } from '../running/attach.ts';
import { startToFirstWindow } from '../running/first-window.ts';
import { untilNoneRuns } from '../running/until-none-runs.ts';

const SMOKE_TIME_LIMIT_MS = 60_000;

const smoke = process.argv.includes('--smoke');
const applicationArgs = process.argv.slice(2).filter((arg) => arg !== '--smoke');

const stopping = new AbortController();
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => stopping.abort());

if (runsOnElectron()) ensureElectron();
else ensureChromium();
await build();
process.exitCode = smoke ? await startForAMoment() : await start();

/** Runs until the application ends. Started again meanwhile, it reaches the running one. */
async function start(): Promise<number> {
  const folder = join(projectRoot, '.data');
  const userData = join(folder, 'application');
  mkdirSync(folder, { recursive: true });
  const running = await findRunningService(folder);
  const service = running ? undefined : await startService(join(folder, 'service'));
  const address = running ?? service?.address ?? '';
  if (service) {
    writeFileSync(join(folder, 'service.address'), address);
    console.log(service.greeting);
    announceHeadless();
  }
  try {
    const application = launchApplication({
      userData,
      settings: {
        apiBaseUrl: address,
        autoUpdateEnabled: false,
        firstFolder: join(projectRoot, 'service/samples'),
      },
      args: applicationArgs,
    });
    stopping.signal.addEventListener('abort', () => application.kill('SIGTERM'));
    if (stopping.signal.aborted) application.kill('SIGTERM');
    const [code] = await once(application, 'exit');
    if (service && runsOnElectron()) await untilNoneRuns(userData, stopping.signal);
    return stopping.signal.aborted ? 0 : (code ?? 1);
  } finally {
    await service?.stop();
  }
}

/** Starts with empty folders, waits for the first window that can be used, says what it is and ends. */
async function startForAMoment(): Promise<number> {
  const folder = mkdtempSync(join(tmpdir(), 'torvan-smoke-'));
  const service = await startService(join(folder, 'service'));
  try {
    const { browser, startMs, stop } = await startToFirstWindow(
      {
        userData: join(folder, 'application'),
        settings: { apiBaseUrl: service.address, autoUpdateEnabled: false },
        args: applicationArgs,
      },
      AbortSignal.any([stopping.signal, AbortSignal.timeout(SMOKE_TIME_LIMIT_MS)]),
    );
    const windows = await describeWindows(browser);
    await stop();
    console.log(JSON.stringify({ windows, startMs: Math.round(startMs) }));
    return 0;
  } catch (error) {
    console.error(error instanceof Error ? error.message : error);
    return 1;
  } finally {
    await service.stop();
    rmSync(folder, { recursive: true, force: true });
  }
}

function describeWindows(browser: Browser): Promise<{ type: string; url: string; title: string }[]> {
  const pages = browser.contexts().flatMap((context) => context.pages());
  return Promise.all(
    pages.flatMap((page) => {
      const type = windowTypeOf(page);
      return type ? page.title().then((title) => ({ type, url: `app://local/${type}.html`, title })) : [];
    }),
  );
}

async function findRunningService(folder: string): Promise<string | undefined> {
  try {
    const address = readFileSync(join(folder, 'service.address'), 'utf8');
    await fetch(address, { signal: AbortSignal.timeout(1000) });
    return address;
  } catch {
    return undefined;
  }
}

function announceHeadless(): void {
  if (runsOnElectron() || process.env.DISPLAY || process.env.WAYLAND_DISPLAY) return;
  console.log('No display: the windows open unseen. "npm run pictures" takes pictures of every page.');
}
