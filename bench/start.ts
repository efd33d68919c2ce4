import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium } from 'playwright-core';
import { build } from '#scripts/building/build.ts';
import { ensureChromium } from '#scripts/lib/chromium.ts';
import { projectRoot } from '#scripts/lib/project.ts';
import { startService } from '#scripts/lib/service.ts';
import { BUILT_PROGRAM } from '#scripts/running/application.ts';
import { attachTo, firstUsablePage, OPEN_TO_ATTACH } from '#scripts/running/attach.ts';
import { startToFirstWindow } from '#scripts/running/first-window.ts';
import { untilNoneRuns } from '#scripts/running/until-none-runs.ts';
import { firstSightOf } from './measures/first-sight.ts';
import { median } from './measures/median.ts';
import { copySamples } from './measures/open-workspace.ts';

/**
 * The time until a newcomer can use the first window, and from "npm start" until somebody who was there before sees the
 * files of a folder. Beside both stands the same browser opening an empty page.
 */

const STARTS = 11;
/** After an update Chromium compiles the pages' scripts at two starts before it uses what it has stored. */
const STARTS_AFTER_UPDATE = 3;
const WINDOW_LIMIT = 2;
const FILES_LIMIT = 3.5;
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
  for (let start = 0; start < STARTS_AFTER_UPDATE; start += 1) await openFiles(documents);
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
  await using started = npmStart(`--open-project=${documents}`);
  const { userData } = started;
  const signal = AbortSignal.timeout(TIME_LIMIT_MS);
  return (await firstSightOf('[role=treeitem]', { page: 'workspace', userData }, signal)) - startedAt;
}

async function signIn(): Promise<void> {
  await using started = npmStart();
  const signal = AbortSignal.timeout(TIME_LIMIT_MS);
  const page = await firstUsablePage(await attachTo(started.userData, signal), signal);
  await page.evaluate((person) => window.torvan.auth.login(person), account);
  await page.evaluate(() => localStorage.setItem('onboarded', 'true'));
  // Once the application has opened for the account, the sign-in window closes.
  const closed = page.waitForEvent('close');
  await page.evaluate(() => void window.torvan.auth.onLoginSuccess());
  await closed;
}

function npmStart(...args: string[]): AsyncDisposable & { userData: string } {
  const data = join(folder, 'started');
  const userData = join(data, 'application');
  // The system keeps people signed in where it has a key ring.
  const options = ['--password-store=gnome-libsecret', OPEN_TO_ATTACH, ...args];
  const npm: ChildProcess = spawn('npm', ['start', '--', ...options], {
    cwd: projectRoot,
    env: { ...process.env, TORVAN_DATA: data, TORVAN_HEADLESS: '1' },
    stdio: 'ignore',
  });
  const exit = once(npm, 'exit');
  return {
    userData,
    async [Symbol.asyncDispose]() {
      npm.kill();
      await exit;
      // Who starts earlier is taken along by the one that ends.
      await untilNoneRuns(userData, new AbortController().signal);
    },
  };
}
