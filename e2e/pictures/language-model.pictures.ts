/*
 * Plays one conversation with a scripted model in every supported language and pictures a tool
 * call under way, the context usage, the menus for model and answer mode, and a refusal. The
 * model's replies are queued before each question is asked. A promise that the scene resolves
 * itself decides when the first answer may arrive.
 */
import { refusal } from '#service/testing/scripted-model.ts';
import { ask } from '../steps/ask.ts';
import { scriptedModel } from '../steps/scripted-model.ts';
import { openSample } from './open-sample.ts';
import { expect, inEveryLanguage, studio } from './studio.ts';

/**
 * Extends the studio's fixtures instead of taking its ready-made scene, because `script` comes
 * from scriptedModel.
 */
const scene = inEveryLanguage(studio.extend(scriptedModel));

const texts = {
  en: {
    question: 'When does the office lease end?',
    answer: 'It ends on 31 May.',
    about: 'office lease end',
  },
  ko: {
    question: '사무실 계약은 언제 끝나?',
    answer: '5월 31일에 끝납니다.',
    about: '사무실 임대차 계약 기간',
  },
};

scene('a language model at work', async ({ open, take, t, language, service, script }) => {
  const { question, answer, about } = texts[language];
  const page = await open('workspace', service.account);
  await openSample(page, language);
  const isTaken = Promise.withResolvers<void>();
  // The second reply waits for isTaken, so the page stays in its calling state until the picture
  // is taken. Without this the answer could come first.
  script.push(
    () => ({ thinks: 'Where? ', calls: [['search_documents', { about }]], usage: [9120, 1240] }),
    () => isTaken.promise.then(() => ({ says: answer, usage: [12_400, 60] })),
  );
  await ask(page, question);
  await expect(page.getByText(t('chat:activity.live.calling'))).toBeVisible();
  await take(page, 'calling');
  isTaken.resolve();
  await expect(page.getByText(answer)).toBeVisible();
  // A click fails when its locator matches several elements, so only a button that is shown
  // counts.
  await page
    .getByRole('button', { name: t('chat:contextUsage.label') })
    .locator('visible=true')
    .click();
  await take(page, 'context', { everySize: true });
  await page.keyboard.press('Escape');
  const models = page.getByRole('button', { name: t('chat:model'), exact: true }).locator('visible=true');
  await models.click();
  await take(page, 'models');
  await page.getByRole('menuitemradio').last().click();
  await page
    .getByRole('button', { name: t('chat:answerModeSelected', { mode: t('chat:answerModeStandard') }) })
    .locator('visible=true')
    .click();
  await take(page, 'models-and-modes');
  await page.getByRole('menuitemradio', { name: 'qwen3' }).click();
  await page.keyboard.press('Escape');
  // The expectation below looks for the end of this message, so the two have to change together.
  script.push(() => refusal(404, 'model "qwen3" not found, try pulling it first'));
  await ask(page, question);
  await expect(page.getByText('try pulling it first')).toBeVisible();
  await take(page, 'refused');
});
