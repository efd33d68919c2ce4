import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from './fixtures.ts';
import { ask, questionField } from './steps/ask.ts';
import { openProject } from './steps/open-project.ts';
import { textsIn } from './texts.ts';

const t = textsIn('en');

test('an answer that is worth more work is checked, and shows what it rests on', async ({
  application,
  service,
  folder,
}) => {
  const lease = 'The rent is 800 pounds.\nThe lease ends on 31 December 2027.\n';
  const page = await openProject({ application, service, folder }, { 'Lease.txt': lease });
  const answer = page
    .locator('article')
    .filter({ has: page.getByRole('heading', { level: 2 }) })
    .last();
  const isDone = () =>
    expect(answer.getByRole('button', { name: t('chat:activity.heading.completed') })).toBeVisible();
  const evidence = answer.locator('[data-ui="chat.evidence"]');
  const mode = (name: string) =>
    page.getByRole('button', { name: t('chat:answerModeSelected', { mode: name }) });

  await mode('Standard').locator('visible=true').click();
  await page.getByRole('menuitemradio', { name: 'Deep' }).click();
  await ask(page, 'Where is the moon?');
  await isDone();
  await evidence.getByRole('button', { name: 'View evidence · 1' }).click();
  await expect(evidence.getByText('Search execution record')).toBeVisible();
  await expect(evidence.getByRole('definition').first()).toContainText('moon');

  await ask(page, 'How much is the rent?');
  await isDone();
  await answer.getByRole('button', { name: t('chat:activity.heading.completed') }).click();
  await expect(answer.getByText('Citation check finished.')).toBeVisible();
  await expect(answer.getByText('Number check finished.')).toBeVisible();

  // The passage as it was cited, whatever becomes of its document.
  await writeFile(join(folder, 'Lease.txt'), lease.replace('800', '900'));
  await evidence.getByRole('button', { name: 'View evidence · 1' }).click();
  await expect(evidence.locator('mark')).toHaveText('The rent is 800 pounds.');

  await expect(questionField(page)).toHaveAttribute('aria-placeholder', /^Summarise Lease /);
  await questionField(page).press('Tab');
  await expect(questionField(page)).toHaveText('Summarise Lease');
  await expect(questionField(page)).toBeFocused();

  await ask(page, 'When does the lease end? What is the fax number of the bakery?');
  const plan = answer.locator('[data-ui="chat.plan"]');
  await isDone();
  await plan.getByRole('button', { name: 'Tasks 1/2 done' }).click();
  await expect(plan.getByRole('listitem').last()).toContainText(
    'What is the fax number of the bakery?Skipped',
  );
});
