import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build } from '../building/build.ts';
import { runChecks } from '../lib/checks.ts';
import { ensureChromium } from '../lib/chromium.ts';
import { ensureCodeHarness } from '../lib/code-harness.ts';
import { projectRoot } from '../lib/project.ts';
import { SECOND_TRIES_FILE } from '../lib/second-tries.ts';
import { runStep } from '../lib/steps.ts';
import { ensureTestPrograms } from '../lib/test-programs.ts';
import { ensureElectron, runsOnElectron } from '../running/application.ts';

interface Counts {
  passed: number;
  failed: number;
}

const reports = mkdtempSync(join(tmpdir(), 'torvan-test-'));
const secondTries = join(reports, 'second-tries.txt');
/** One failure by chance in thousands of tests would hold up a change that has nothing to do with it. */
const retries = process.argv.includes('--second-try') ? 1 : 0;
const secondTriesReporter = join(projectRoot, 'scripts/lib/second-tries.ts');

try {
  ensureChromium();
  ensureTestPrograms();
  if (runsOnElectron()) ensureElectron();
  ensureCodeHarness();
  await build({ withDevelopmentPages: true });
  const counts = (await Promise.all([checks(), tests()])).flat();
  const passed = sum(counts.map((count) => count.passed));
  const failed = sum(counts.map((count) => count.failed));
  if (existsSync(secondTries)) {
    console.log(
      `Passed only at the second try:\n${readFileSync(secondTries, 'utf8').replace(/^(?=.)/gm, '  ')}`,
    );
  }
  console.log(`${passed} passed, ${failed} failed`);
  process.exitCode = failed > 0 || passed === 0 ? 1 : 0;
} finally {
  rmSync(reports, { recursive: true, force: true });
}

async function checks(): Promise<Counts[]> {
  const results = await runChecks();
  return results.map((ok) => ({ passed: ok ? 1 : 0, failed: ok ? 0 : 1 }));
}

/** One after the other: both fill the machine, and walks that wait for a busy machine prove nothing. */
async function tests(): Promise<Counts[]> {
  return [await unitTests(), await walks()];
}

async function unitTests(): Promise<Counts> {
  const file = join(reports, 'unit.json');
  const ok = await runStep(
    'unit and integration tests',
    [
      'vitest',
      'run',
      `--retry=${retries}`,
      '--reporter=default',
      '--reporter=json',
      `--reporter=${secondTriesReporter}`,
      `--outputFile=${file}`,
    ],
    { [SECOND_TRIES_FILE]: secondTries },
  );
  return countsOf(ok, () => {
    const report = JSON.parse(readFileSync(file, 'utf8'));
    return { passed: report.numPassedTests, failed: report.numFailedTests };
  });
}

async function walks(): Promise<Counts> {
  const file = join(reports, 'walks.json');
  const ok = await runStep(
    'walks through the application',
    [
      'playwright',
      'test',
      '--config=e2e',
      `--retries=${retries}`,
      `--reporter=list,json,${secondTriesReporter}`,
    ],
    {
      [SECOND_TRIES_FILE]: secondTries,
      PLAYWRIGHT_JSON_OUTPUT_NAME: file,
      // Playwright asks all that it starts for colours, and each Node.js among them would complain of this beside that.
      NO_COLOR: undefined,
      FORCE_COLOR: process.stdout.isTTY ? '1' : '0',
    },
  );
  return countsOf(ok, () => {
    const { stats } = JSON.parse(readFileSync(file, 'utf8'));
    return { passed: stats.expected + stats.flaky, failed: stats.unexpected };
  });
}

/** A run that failed without a failed test (or without a report) counts as one failure. */
function countsOf(ok: boolean, read: () => Counts): Counts {
  try {
    const counts = read();
    return { ...counts, failed: Math.max(counts.failed, ok ? 0 : 1) };
  } catch {
    return { passed: 0, failed: 1 };
  }
}

function sum(numbers: number[]): number {
  return numbers.reduce((total, number) => total + number, 0);
}
