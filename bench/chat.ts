import { answerFromHere } from './measures/answer-from-here.ts';
import { longestTask } from './measures/longest-task.ts';
import { openWorkspace } from './measures/open-workspace.ts';

/**
 * How long the page is busy at a stretch while an answer of 50,000 characters streams in at 200 a frame, beside drawing
 * the finished answer in one go; and how long a conversation of 300 turns takes to open, beside one of few.
 * The first counts computing time alone, which a busy machine hardly changes.
 */

const ANSWER_LENGTH = 50_000;
const CHARACTERS_A_FRAME = 200;
const TURNS = 300;
const STRETCH_LIMIT = 0.25;
const OPENING_LIMIT = 4;

const { page, browser, end } = await openWorkspace();
try {
  await page.getByRole('textbox').first().waitFor();
  const answer = `${makeAnswer(ANSWER_LENGTH)}\n\nThe end.`;
  const turnsOf = (name: string, count: number, content: string) =>
    Array.from({ length: count }, (_, i) => [
      { role: 'user', content: `Question ${i + 1} of ${name}` },
      { role: 'assistant', content },
    ]).flat();
  await page.evaluate(answerFromHere, {
    answers: { 'Everything, please': answer },
    charactersAFrame: CHARACTERS_A_FRAME,
    conversations: [
      { id: 901, title: 'Few turns', messages: turnsOf('few', 8, makeAnswer(1000)) },
      { id: 902, title: 'Many turns', messages: turnsOf('many', TURNS, makeAnswer(1000)) },
      { id: 903, title: 'Long answer', messages: turnsOf('long', 1, answer) },
    ],
  });

  // What the page fetches for answers is there long before anybody has written a question.
  await page.waitForFunction(() =>
    [...document.fonts].some(({ family, status }) => family === 'KaTeX_Size2' && status === 'loaded'),
  );
  const field = page.getByRole('textbox').first();
  await field.fill('Everything, please');
  const streaming = await longestTask(browser, async () => {
    await field.press('Enter');
    await page.evaluate(timeToShow, { lastWords: 'The end.' });
  });
  const conversations = page.locator('[data-ui="workspace-sidebar.nav-chat"]');
  const open = async (title: string, lastWords: string) => {
    await conversations.click();
    const entry = page.getByRole('button', { name: title });
    await entry.waitFor();
    return page.evaluate(timeToShow, { title, lastWords });
  };
  const few = await open('Few turns', 'Question 8 of few');
  const many = await open('Many turns', `Question ${TURNS} of many`);
  const drawing = await longestTask(browser, () => open('Long answer', 'The end.'));

  console.table({
    'answer of 50,000': {
      'longest stretch ms': Math.round(streaming),
      'drawn at once ms': Math.round(drawing),
      share: Math.round((streaming / drawing) * 100) / 100,
      'limit share': STRETCH_LIMIT,
    },
  });
  console.table({
    'conversation of 300 turns': {
      'opens in ms': Math.round(many),
      'one of 8 ms': Math.round(few),
      times: Math.round((many / few) * 10) / 10,
      'limit times': OPENING_LIMIT,
    },
  });
  if (streaming > STRETCH_LIMIT * drawing || many > OPENING_LIMIT * few) process.exitCode = 1;
} finally {
  await end();
}

/** With all that answers hold. */
function makeAnswer(length: number): string {
  const section = (i: number) => `## ${i}. 해지 조건 and notice

Either side can end the **agreement**, but only with six months’ notice. 계약을 **중도에 해지**하면 렌탈료의 10%를 낸다.

| Item | Amount | Due |
|---|--:|---|
${Array.from({ length: 8 }, (_, row) => `| Filter ${row} | ${row * 12},000 | \`2025-0${row + 1}\` |`).join('\n')}

- First point
- Second point, with $x_{${i}} = \\frac{a + b}{c}$
  - and one of its own

$$
\\sum_{k=1}^{n} k^2 = \\frac{n(n+1)(2n+1)}{6}
$$

\`\`\`ts
const fee = (months: number) => months * 0.1 * 35_900;
\`\`\`

`;
  let text = '';
  for (let i = 1; text.length < length; i++) text += section(i);
  return text;
}

/**
 * Runs in the page: from the click on a conversation, or from now, until its last words are painted. It looks at the
 * end alone, since a search of the whole page would be the longest work in it.
 */
async function timeToShow({ title, lastWords }: { title?: string; lastWords: string }): Promise<number> {
  const entry = [...document.querySelectorAll('button')].find((button) => button.title === title);
  const start = performance.now();
  entry?.click();
  while (![...document.querySelectorAll('article')].at(-1)?.textContent?.includes(lastWords)) {
    await new Promise(requestAnimationFrame);
  }
  await new Promise((painted) => requestAnimationFrame(() => setTimeout(painted)));
  return performance.now() - start;
}
