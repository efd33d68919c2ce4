import { answerFromHere } from './measures/answer-from-here.ts';
import { openWorkspace } from './measures/open-workspace.ts';
import { pageWork } from './measures/page-work.ts';

/** What a frame costs the page while an answer streams in, by what the answer is made of. */

const LENGTH = 30_000;
const CHARACTERS_A_FRAME = 100;
const LIMIT_TIMES = 1.5;
/** The browser lays out all of a table for each new row, here of 900. */
const LIMIT_TIMES_OF_TABLE = 2.5;

const sentences = repeat(
  (i) => `Either side can end the **agreement** with six months’ notice, says page ${i}.\n\n`,
);
const answers = {
  sentences,
  'a table': `| Part | Price | Since |\n|---|--:|---|\n${repeat((i) => `| Filter ${i} | ${i},000 | \`2025-01\` |\n`)}`,
  'a link definition': `[1]: https://torvan.example\n\n${sentences}`,
  'a line break': `One line<br>\n<br>\n\n${sentences}`,
};

const { page, end } = await openWorkspace();
try {
  await page.getByText('Done 13').waitFor({ timeout: 120_000 });
  await page.evaluate(answerFromHere, { answers, charactersAFrame: CHARACTERS_A_FRAME });
  const costs: Record<string, number> = {};
  for (const question of Object.keys(answers)) {
    const work = await pageWork(page, async () => {
      const field = page.getByRole('textbox').first();
      await field.fill(question);
      await field.press('Enter');
      await page.getByText('Worked').waitFor({ timeout: 120_000 });
    });
    costs[question] = (work * CHARACTERS_A_FRAME) / LENGTH;
    await page.getByRole('button', { name: 'New Chat' }).click();
  }

  const round = (value: number) => Math.round(value * 10) / 10;
  const times = (cost: number) => cost / (costs.sentences ?? Number.NaN);
  console.table(
    Object.fromEntries(
      Object.entries(costs).map(([name, cost]) => [
        name,
        { 'ms a frame': round(cost), times: round(times(cost)), 'limit times': limitOf(name) },
      ]),
    ),
  );
  if (Object.entries(costs).some(([name, cost]) => times(cost) > limitOf(name))) process.exitCode = 1;
} finally {
  await end();
}

function limitOf(name: string): number {
  return name === 'a table' ? LIMIT_TIMES_OF_TABLE : LIMIT_TIMES;
}

function repeat(part: (i: number) => string): string {
  let text = '';
  for (let i = 0; text.length < LENGTH; i += 1) text += part(i);
  return text;
}
