import type { Locator } from 'playwright-core';
import { median } from './measures/median.ts';
import { openWorkspace } from './measures/open-workspace.ts';
import { pageWork } from './measures/page-work.ts';

/** What a key in the question field costs the page, beside one in a bare field of the same page. */

const ROUNDS = 5;
const LIMIT_TIMES = 1.5;
const QUESTION = 'Until when can the distribution agreement be ended without a fee, and who has to be told?';

const { page, end } = await openWorkspace();
try {
  const question = page.getByRole('textbox').first();
  await question.waitFor();
  await page.evaluate(() => {
    const field = document.createElement('textarea');
    field.setAttribute('aria-label', 'Bare field');
    field.style.cssText =
      'position: fixed; inset: auto 0 0 auto; width: 400px; height: 80px; contain: strict;';
    document.body.append(field);
  });
  const bare = page.getByLabel('Bare field');
  const costs: { question: number; bare: number }[] = [];
  // In turns, so that what else the page does meets both.
  for (let round = 0; round < ROUNDS; round += 1) {
    costs.push({ question: await typeInto(question), bare: await typeInto(bare) });
  }
  const costOf = (field: 'question' | 'bare') =>
    Math.round(median(costs.map((cost) => cost[field])) * 100) / 100;
  const [inQuestion, inBare] = [costOf('question'), costOf('bare')];
  const times = Math.round((inQuestion / inBare) * 10) / 10;
  console.table({
    'ms a key': { measured: inQuestion, 'bare field': inBare, times, 'limit times': LIMIT_TIMES },
  });
  if (times > LIMIT_TIMES) process.exitCode = 1;
} finally {
  await end();
}

async function typeInto(field: Locator): Promise<number> {
  await field.fill('');
  await field.focus();
  const work = await pageWork(page, () => page.keyboard.type(QUESTION, { delay: 10 }));
  return work / QUESTION.length;
}
