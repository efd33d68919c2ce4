/*
 * Asks two questions about a sample folder, then pictures the last answer under the pointer and
 * the form that reports what is wrong with it.
 */
import { ask } from '../steps/ask.ts';
import { openSample } from './open-sample.ts';
import { expect, scene } from './studio.ts';

const questions = {
  en: ['How much notice ends the distribution agreement?', 'When does the purifier go on sale?'],
  ko: ['사무실 월세가 얼마야?', '보증금은 얼마야?'],
};

scene('what people think of an answer', async ({ open, take, t, language, service }) => {
  const page = await open('workspace', service.account);
  await openSample(page, language);
  const answers = page.locator('article');
  const dislikes = page.getByRole('button', { name: t('chat:feedback.down') });
  for (const [i, question] of questions[language].entries()) {
    await ask(page, question);
    // Every answer adds one dislike button, so the count goes to 1 and then 2, and no question is
    // asked before the previous answer can be rated.
    await expect(dislikes).toHaveCount(i + 1);
  }
  await answers.last().hover();
  // Without keepPointer, take would move the mouse to the corner and end the hover.
  await take(page, 'pointer', { keepPointer: true });
  await dislikes.last().click();
  await answers
    .last()
    .getByRole('button', { name: t('chat:feedback.report'), exact: true })
    .click();
  await answers.last().getByRole('radio').nth(1).click();
  await take(page, 'report');
});
