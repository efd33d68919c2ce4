import type { Page } from '@playwright/test';
import { SAMPLE_LOGIN } from '#service/databases/sample-server/sample-login.ts';
import { TestClient } from '#service/testing/test-client.ts';
import { expect, test } from './fixtures.ts';
import { ask } from './steps/ask.ts';
import { openProject } from './steps/open-project.ts';
import { signIn } from './steps/sign-in.ts';

async function openSettings(page: Page, tab: string): Promise<void> {
  await page.locator('[data-ui="user-menu.button"]').click();
  await page.getByRole('menuitem', { name: 'Settings' }).click();
  await page.getByRole('tab', { name: tab }).click();
}

test('outside apps are connected in the browser, and disconnected', async ({
  application,
  service,
  context: browser,
}) => {
  await application.start();
  const page = await signIn(application, service.account);
  await openSettings(page, 'External Apps');

  for (const [index, name] of ['Kelbrin', 'Notion'].entries()) {
    const card = page.getByRole('article').filter({ has: page.getByRole('heading', { name }) });
    await card.getByRole('button', { name: 'Connect' }).click();
    await expect.poll(() => application.shell.opened()).toHaveLength(index + 1);
    const consent = await browser.newPage();
    await consent.goto((await application.shell.opened()).at(-1) ?? '');
    await consent.getByRole('button').click();
    await card.getByRole('button', { name: 'Disconnect' }).click();
    await expect(card.getByRole('button', { name: 'Connect' })).toBeVisible();
  }
});

test('a business database is signed in to by keyboard, seen and given up', async ({
  application,
  service,
}) => {
  // A busy machine makes the sample data for longer than pages wait for an answer.
  const client = await TestClient.signedIn(service);
  const put = () => client.put('/databases/servers/sample/account', SAMPLE_LOGIN);
  await expect.poll(async () => (await put()).status).toBe(200);
  await client.delete('/databases/servers/sample/account');
  await application.start();
  const page = await signIn(application, service.account);
  await openSettings(page, 'Business databases');
  const server = page.getByRole('article');

  await server.getByRole('button', { name: 'Sign in' }).press('Enter');
  await page.keyboard.type(SAMPLE_LOGIN.username);
  await page.keyboard.press('Tab');
  await page.keyboard.type('wrong');
  await page.keyboard.press('Enter');
  await expect(page.getByText('The server did not accept')).toBeVisible();
  await page.keyboard.type(SAMPLE_LOGIN.password);
  await page.keyboard.press('Enter');
  await expect(server.getByRole('listitem').first()).toBeVisible();
  await expect(server.getByText(SAMPLE_LOGIN.username)).toBeVisible();

  // The keyboard stays with the server.
  const changeAccount = server.getByRole('button', { name: 'Change DB account' });
  await expect(changeAccount).toBeFocused();
  await page.keyboard.press('Enter');
  await page.keyboard.press('Escape');
  await expect(changeAccount).toBeFocused();
  await server.getByRole('button', { name: 'Check connection' }).press('Enter');
  await expect(page.getByText('Server connection and database list checked')).toBeVisible();
  await server.getByRole('button', { name: 'Disconnect' }).press('Enter');
  await expect(server.getByRole('button', { name: 'Sign in' })).toBeFocused();
  await page.keyboard.press('Escape');
  await expect(page.getByRole('dialog')).toBeHidden();
});

test('what people want of every answer holds from the next one on, and which notifications they want is kept', async ({
  application,
  service,
  folder,
}) => {
  const page = await openProject(
    { application, service, folder },
    { 'Lease.txt': 'The lease ends in June.' },
  );
  const answer = page.locator('article').last();
  await ask(page, 'When does the lease end?');
  await expect(answer).toContainText('This is what the documents say');

  await openSettings(page, 'Agent');
  await page.getByRole('textbox', { name: 'Torvan instructions' }).click();
  await page.keyboard.type('Please answer briefly.');
  await page.keyboard.press('Tab');
  await page.keyboard.press('Enter');
  await expect(page.getByText(/Understood here: short answers/)).toBeVisible();
  await page.getByRole('tab', { name: 'Notifications' }).click();
  const approvals = page.getByRole('switch', { name: 'Approval and sign-in requests' });
  await approvals.press('Space');
  await page.keyboard.press('Escape');
  await ask(page, 'When exactly does the lease end?');
  await expect(answer).toContainText('The lease ends in June.');
  await expect(answer).not.toContainText('This is what the documents say');

  await page.reload();
  await openSettings(page, 'Notifications');
  await expect(approvals).not.toBeChecked();
  // Walks share the account.
  const client = await TestClient.signedIn(service);
  await client.put('/users/me/instructions', { text: '' });
});
