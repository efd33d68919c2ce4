import type { Page } from '@playwright/test';
import type { TestService } from '#service/testing/start-service.ts';
import { TestClient } from '#service/testing/test-client.ts';
import { expect, test } from './display-fixtures.ts';
import { ask, questionField } from './steps/ask.ts';
import { openProject } from './steps/open-project.ts';
import { enterCredentials } from './steps/sign-in.ts';
import { signOut } from './steps/sign-out.ts';
import { textsIn } from './texts.ts';

const t = textsIn('en');

// As a model would answer.
test.use({ serviceSettings: { wordDelayMs: 100 } });

const lease = [
  'The rent is 800 pounds a month, and it is due on the first working day of every month.',
  'The deposit is 1600 pounds.',
  'Pets are allowed in the garden.',
  'The piano belongs to the landlord.',
].join('\n\n');
const questions = [
  'How much is the rent?',
  'How much is the deposit?',
  'Are pets allowed?',
  'Whose is the piano?',
];

const answers = ['800 pounds', '1600 pounds', 'Pets are allowed', 'belongs to the landlord'];

/** However long it takes to type the others. Answers how to let it go on. */
async function holdUpFirstAnswer(service: TestService): Promise<() => Promise<unknown>> {
  const client = await TestClient.signedIn(service);
  const path = '/core/conversations/*/runs';
  await client.post('/dev/trouble', { path, delay_ms: 600_000, effect: { kind: 'run', fails: false } });
  return () => client.delete('/dev/trouble');
}

const waiting = (page: Page) => page.getByRole('region', { name: 'queued' }).getByRole('listitem');

test('questions that wait for an answer are asked one after the other, each once, although the application is killed', async ({
  application,
  service,
  folder,
  display,
}) => {
  const page = await openProject({ application, service, folder }, { 'Lease.txt': lease });
  const goOn = await holdUpFirstAnswer(service);
  await questionField(page).click();
  for (const question of questions) {
    await display.type(question);
    await display.press('Return');
  }
  await expect(waiting(page)).toContainText(questions.slice(1));
  await expect(page.getByRole('region', { name: 'queued' })).not.toHaveAttribute('aria-busy');
  await application.kill('SIGKILL');
  await goOn();

  await application.start(`--open-project=${folder}`);
  const next = await application.window('workspace');
  await expect(next.getByRole('treeitem').first()).toBeVisible();
  await next
    .getByRole('navigation')
    .getByRole('button', { name: t('common:navigation.chat') })
    .click();
  await next.getByRole('button', { name: questions[0] }).click();
  for (const texts of [questions, answers]) await expect(next.locator('article')).toContainText(texts);
  await expect(waiting(next)).toHaveCount(0);
});

test('questions go on waiting through a reload, and until their user signs in again', async ({
  application,
  service,
  folder,
}) => {
  let page = await openProject({ application, service, folder }, { 'Lease.txt': lease });
  await holdUpFirstAnswer(service);
  const [first = '', ...others] = questions;
  for (const question of questions) await ask(page, question);
  await expect(waiting(page)).toContainText(others);
  await expect(page.getByRole('region', { name: 'queued' })).not.toHaveAttribute('aria-busy');
  await page.reload();
  await expect(waiting(page)).toContainText(others);

  page = await signOut(application, page);
  await enterCredentials(page, service.account);
  await (await application.window('project-launcher')).getByText(folder).click();
  page = await application.window('workspace');
  await expect(waiting(page)).toContainText(others);
  await page
    .getByRole('button', { name: t('chat:cancel'), exact: true })
    .last()
    .click();
  await expect(page.locator('article')).toContainText([first, ...answers.slice(1)]);
  // Signing out has restarted the application, so the fixture would not stop it.
  await application.quit();
});

test('an answer that ends behind another window is announced, and leads back to its conversation', async ({
  application,
  service,
  folder,
}) => {
  const page = await openProject({ application, service, folder }, { 'Lease.txt': lease });
  // The program that steers the pages lets each believe that it has the focus.
  await page.evaluate(() => Object.assign(document, { hasFocus: () => false }));
  await ask(page, questions[0] ?? '');
  await page.getByRole('button', { name: t('chat:newChat') }).click();
  const announced = t('settings:answerNotification.completedTitle');
  const told = async () => (await application.shell.notifications()).map(({ title }) => title);
  await expect.poll(told).toContain(announced);
  await application.shell.clickNotification(announced);
  await expect(page.getByText(t('chat:askTorvan'))).toBeHidden();
  await expect(page.getByText(questions[0] ?? '').last()).toBeVisible();
});
