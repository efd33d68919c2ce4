import { copyFile } from 'node:fs/promises';
import { join } from 'node:path';
import { projectRoot } from '#scripts/lib/project.ts';
import { expect, test } from './fixtures.ts';
import { ask } from './steps/ask.ts';
import { signIn } from './steps/sign-in.ts';
import { textsIn } from './texts.ts';

const t = textsIn('en');
const DOCUMENT = 'Server room runbook.md';

test('an answer is disliked and reported, which shows again after a reload', async ({
  application,
  service,
  folder,
}) => {
  await copyFile(join(projectRoot, 'service/samples/UK office', DOCUMENT), join(folder, DOCUMENT));
  await application.start();
  const page = await signIn(application, service.account);
  await application.shell.answerNextDialog({ paths: [folder] });
  await page.getByRole('button', { name: t('content:mainContent.selectFolderFromComputer') }).click();
  await expect(page.getByText('Done 1')).toBeVisible();
  await ask(page, 'How long do we keep database backups?');

  const answer = page.locator('article').first();
  const dislike = answer.getByRole('button', { name: t('chat:feedback.down') });
  await dislike.click();
  await expect(dislike).toHaveAttribute('aria-pressed', 'true');
  await answer.getByRole('button', { name: t('chat:feedback.report'), exact: true }).click();
  await expect(answer.getByRole('radio').first()).toBeFocused();
  await expect(answer.getByRole('form')).toBeInViewport({ ratio: 1 });
  await answer.getByRole('radio', { name: t('chat:feedback.reasons.wrong_answer') }).click();
  await answer.getByRole('textbox').fill('It is 14 days now.');
  await answer.getByRole('button', { name: t('chat:feedback.submitReport'), exact: true }).click();
  await expect(answer.getByText(t('chat:feedback.reported'))).toBeVisible();
  await expect(dislike).toBeFocused();

  await page.reload();
  await expect(dislike).toHaveAttribute('aria-pressed', 'true');
  await expect(answer.getByText(t('chat:feedback.reported'))).toBeVisible();
});
