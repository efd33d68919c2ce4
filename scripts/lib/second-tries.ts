import { appendFileSync } from 'node:fs';
import type { TestCase as Walk } from '@playwright/test/reporter';
import type { TestCase } from 'vitest/node';

/** Names this file to the tests' reporter. */
export const SECOND_TRIES_FILE = 'TORVAN_SECOND_TRIES_FILE';

/** A reporter for Vitest and for Playwright, which writes into a file what passed only at the second try. */
export default class SecondTries {
  onTestCaseResult(test: TestCase): void {
    if (test.diagnostic()?.flaky) note(`${test.module.relativeModuleId} › ${test.fullName}`);
  }

  onTestEnd(walk: Walk): void {
    if (walk.outcome() === 'flaky') note(walk.titlePath().filter(Boolean).join(' › '));
  }
}

function note(test: string): void {
  appendFileSync(process.env[SECOND_TRIES_FILE] ?? '', `${test}\n`);
}
