import { expect, test } from './fixtures.ts';
import { ask } from './steps/ask.ts';
import { openProject } from './steps/open-project.ts';
import { textsIn } from './texts.ts';

test.use({ serviceSettings: { answerSeconds: 1, wordDelayMs: 200 } });

const t = textsIn('en');

test('an answer that takes too long keeps what it has, and says why it ended', async ({
  application,
  service,
  folder,
}) => {
  const documents = { 'Lease.txt': 'The rent is 800 pounds.' };
  const page = await openProject({ application, service, folder }, documents);
  await ask(page, 'How much is the rent?');
  const notice = page.getByRole('alert').filter({ hasText: t('chat:taskTimeBudgetError') });
  await expect(notice).toBeVisible();
  await expect(page.locator('article')).toContainText('This is');

  await page.reload();
  await page
    .getByRole('navigation')
    .getByRole('button', { name: t('common:navigation.chat') })
    .click();
  await page.getByRole('button', { name: 'How much is the rent?' }).click();
  await expect(notice.getByRole('button', { name: t('common:retry') })).toBeVisible();
});
