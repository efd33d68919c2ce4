import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { type Browser, chromium, type Page } from 'playwright-core';
import { build } from '#scripts/building/build.ts';
import { ensureChromium } from '#scripts/lib/chromium.ts';
import { projectRoot } from '#scripts/lib/project.ts';
import { startService } from '#scripts/lib/service.ts';
import { BUILT_PROGRAM } from '#scripts/running/application.ts';
import { attachTo, firstUsablePage, OPEN_TO_ATTACH, windowTypeOf } from '#scripts/running/attach.ts';
import { startToFirstWindow } from '#scripts/running/first-window.ts';
import { median } from './measures/median.ts';
import { copySamples } from './measures/open-workspace.ts';

/**
 * The time until a newcomer can use the first window, and from "npm start" until somebody who was there before sees the
 * files of a folder. Beside both stands the same browser opening an empty page.
 */

const STARTS = 7;
const WINDOW_LIMIT = 2;
const FILES_LIMIT = 5;
const TIME_LIMIT_MS = 60_000;

const account = { email: 'sample@torvan.example', password: 'torvan-sample' };

const executablePath = ensureChromium();
await build();
const folder = mkdtempSync(join(tmpdir(), 'torvan-start-bench-'));
const service = await startService(join(folder, 'service'), { print() {} });
try {
  const documents = mkdtempSync(join(folder, 'documents-'));
  copySamples('UK office')(documents);
  await signIn();
  const starts: { emptyPage: number; firstWindow: number; files: number }[] = [];
  // In turns, so that what else the machine does meets all.
  for (let start = 0; start < STARTS; start += 1) {
    starts.push({
      emptyPage: await openEmptyPage(),
      firstWindow: await openFirstWindow(),
      files: await openFiles(documents),
    });
  }
  const row = (name: 'firstWindow' | 'files', limit: number) => ({
    ms: Math.round(median(starts.map((start) => start[name]))),
    'empty page ms': Math.round(median(starts.map(({ emptyPage }) => emptyPage))),
    times: Math.round(median(starts.map((start) => start[name] / start.emptyPage)) * 100) / 100,
    'limit times': limit,
  });
  const results = {
    'first window': row('firstWindow', WINDOW_LIMIT),
    'npm start to the files': row('files', FILES_LIMIT),
  };
  console.table(results);
  if (Object.values(results).some((result) => result.times >= result['limit times'])) process.exitCode = 1;
} finally {
  await service.stop();
  await rm(folder, { recursive: true, force: true, maxRetries: 10 });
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
    AbortSignal.timeout(TIME_LIMIT_MS),
  );
  await application.stop();
  return application.startMs;
}

async function openFiles(documents: string): Promise<number> {
  const startedAt = Date.now();
  await using started = await npmStart(`--open-project=${documents}`);
  const workspace = await workspaceIn(started.browser);
  // The page itself tells when, since asking it again and again would slow it down and come late.
  const shownAt = await workspace.evaluate(
    () =>
      new Promise<number>((resolve) => {
        const look = () => document.querySelector('[role=treeitem]') && resolve(Date.now());
        new MutationObserver(look).observe(document, { subtree: true, childList: true });
        look();
      }),
  );
  return shownAt - startedAt;
}

async function signIn(): Promise<void> {
  await using started = await npmStart();
  const page = await firstUsablePage(started.browser, AbortSignal.timeout(TIME_LIMIT_MS));
  await page.evaluate((person) => window.torvan.auth.login(person), account);
  await page.evaluate(() => localStorage.setItem('onboarded', 'true'));
  // Once the application has opened for the account, the sign-in window closes.
  const closed = page.waitForEvent('close');
  await page.evaluate(() => void window.torvan.auth.onLoginSuccess());
  await closed;
}

async function npmStart(...args: string[]): Promise<AsyncDisposable & { browser: Browser }> {
  const data = join(folder, 'started');
  // The system keeps people signed in where it has a key ring.
  const options = ['--password-store=gnome-libsecret', OPEN_TO_ATTACH, ...args];
  const npm: ChildProcess = spawn('npm', ['start', '--', ...options], {
    cwd: projectRoot,
    env: { ...process.env, TORVAN_DATA: data, TORVAN_HEADLESS: '1' },
    stdio: 'ignore',
  });
  const browser = await attachTo(join(data, 'application'), AbortSignal.timeout(TIME_LIMIT_MS));
  return {
    browser,
    async [Symbol.asyncDispose]() {
      const gone = new Promise((resolve) => browser.once('disconnected', resolve));
      npm.kill();
      await Promise.all([once(npm, 'exit'), gone]);
    },
  };
}

async function workspaceIn(browser: Browser): Promise<Page> {
  const signal = AbortSignal.timeout(TIME_LIMIT_MS);
  for (;;) {
    const pages = browser.contexts().flatMap((context) => context.pages());
    const page = pages.find((each) => windowTypeOf(each) === 'workspace');
    if (page) return page;
    await sleep(10, undefined, { signal });
  }
}
