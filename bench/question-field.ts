import { setTimeout } from 'node:timers/promises';
import type { Locator, Page } from 'playwright-core';
import { openWorkspace } from './measures/open-workspace.ts';
import { workOf } from './measures/work-of.ts';

/** What a letter in the question field costs the page, beside one in a field that does nothing else. */

const LIMIT_TIMES = 2;
const TEXT = 'How long is the notice period of the cleaning contract, and who pays? ';
const ROUNDS = 5;

const { page, end } = await openWorkspace();
try {
  await page.getByText('Done 13').waitFor({ timeout: 120_000 });
  const question = page.getByRole('textbox').first();
  await page.evaluate(() => {
    const field = document.createElement('div');
    field.contentEditable = 'plaintext-only';
    field.id = 'bare-field';
    field.style.cssText = 'position: fixed; inset: auto 0 0 auto; width: 400px; height: 80px';
    document.body.append(field);
  });

  const perKey = async (field: Locator) => {
    await field.click();
    const costs: number[] = [];
    for (let round = 0; round < ROUNDS; round += 1) {
      const work = await workOf(page, () => write(page));
      costs.push(work / TEXT.length);
    }
    return costs.toSorted((a, b) => a - b)[ROUNDS >> 1] ?? Number.NaN;
  };
  const bare = await perKey(page.locator('#bare-field'));
  const own = await perKey(question);
  const round = (value: number) => Math.round(value * 100) / 100;
  console.table({
    'a letter': {
      'question field ms': round(own),
      'bare field ms': round(bare),
      times: round(own / bare),
      'limit times': LIMIT_TIMES,
    },
  });
  if (own > LIMIT_TIMES * bare) process.exitCode = 1;
} finally {
  await end();
}

/** At the pace of a hand, and without the way that keys take through a browser. */
async function write(page: Page): Promise<void> {
  for (const letter of TEXT) {
    await page.keyboard.insertText(letter);
    await setTimeout(20);
  }
}
