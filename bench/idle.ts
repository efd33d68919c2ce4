import { execFileSync } from 'node:child_process';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { chromium } from 'playwright-core';
import { ensureChromium } from '#scripts/lib/chromium.ts';
import { processesWith } from '#scripts/running/processes.ts';
import { openWorkspace } from './measures/open-workspace.ts';

/**
 * What a minute costs in which nobody does anything while a folder of 20,000 documents is open, in computing time of
 * the application and of its browser. Beside them stands what the system's own tool needs to look at the folder as
 * often, and a browser with an empty page. In both browsers a caret blinks, which takes most of their time.
 */

const FILES = 20_000;
const FILES_PER_FOLDER = 100;
const MINUTE_MS = 60_000;
/** Within this time Node.js gives back the memory of the work before, for which it computes as much as for a minute. */
const SETTLING_MS = 30_000;
const LOOKS_PER_MINUTE = 6;
const LIMIT_TIMES = { application: 1.2, 'its browser': 2 };
/** In which Linux counts computing time. */
const TICK_MS = 10;

const { page, folder, end } = await openWorkspace(writeDocuments);
const emptyProfile = join(folder, 'empty-browser');
const emptyBrowser = await chromium.launchPersistentContext(emptyProfile, {
  executablePath: ensureChromium(),
});
try {
  const emptyPage = emptyBrowser.pages()[0] ?? (await emptyBrowser.newPage());
  await emptyPage.setContent('<input autofocus>');
  await emptyPage.locator('input:focus').waitFor();
  await page.getByText(`Done ${FILES.toLocaleString('en')}`).waitFor({ timeout: 1_200_000 });
  await sleep(SETTLING_MS);
  const before = await computingMs();
  await sleep(MINUTE_MS);
  const after = await computingMs();
  const costOf = (part: keyof typeof after) => after[part] - before[part];
  const results = {
    application: row('application', costOf('application'), LOOKS_PER_MINUTE * lookAtFolder()),
    'its browser': row('its browser', costOf('browser'), costOf('emptyBrowser')),
  };
  console.table(results);
  if (Object.values(results).some((result) => result.times > result['limit times'])) process.exitCode = 1;
} finally {
  await emptyBrowser.close();
  await end();
}

function row(part: keyof typeof LIMIT_TIMES, measured: number, atBest: number) {
  return {
    'ms a minute': measured,
    'at best': Math.round(atBest),
    times: Math.round((measured / atBest) * 10) / 10,
    'limit times': LIMIT_TIMES[part],
  };
}

async function computingMs() {
  const processes = await processesWith(folder);
  const sumOf = (part: string) =>
    processes
      .filter(({ command }) => command.includes(part))
      .reduce((sum, { id }) => sum + ticksOf(id) * TICK_MS, 0);
  return {
    application: sumOf('chromium-shell/register.mjs'),
    browser: sumOf('/chromium-shell/profile'),
    emptyBrowser: sumOf(emptyProfile),
  };
}

/** Of one that has just ended none. */
function ticksOf(processId: number): number {
  try {
    const [, fields = ''] = readFileSync(`/proc/${processId}/stat`, 'utf8').split(') ');
    const [user, system] = fields.split(' ').slice(11);
    return Number(user) + Number(system);
  } catch {
    return 0;
  }
}

/** The fastest of several times, which what else the machine does has met least. */
function lookAtFolder(): number {
  const times = Array.from({ length: 20 }, () => {
    const start = performance.now();
    execFileSync('find', [join(folder, 'documents'), '-type', 'f', '-printf', '%p %s %T@\n'], {
      stdio: 'ignore',
    });
    return performance.now() - start;
  });
  return Math.min(...times);
}

function writeDocuments(documents: string): void {
  for (let index = 0; index < FILES; index += 1) {
    const place = join(documents, `Folder ${Math.floor(index / FILES_PER_FOLDER)}`);
    if (index % FILES_PER_FOLDER === 0) mkdirSync(place);
    writeFileSync(join(place, `Note ${index}.txt`), 'The office closes at six.');
  }
}
