import type { Locator, Page } from '@playwright/test';
import { TestClient } from '#service/testing/test-client.ts';
import { expect, test } from './fixtures.ts';
import { ask } from './steps/ask.ts';
import { makeFolders } from './steps/folders.ts';
import { openFolder } from './steps/open-folder.ts';
import { signIn } from './steps/sign-in.ts';
import { textsIn } from './texts.ts';

const t = textsIn('en');

test('conversations are put in order by hand, renamed and deleted', async ({
  application,
  service,
  folder,
}) => {
  await application.start();
  const page = await signIn(application, service.account);
  await page.goto(`${page.url()}?projectPath=${encodeURIComponent(folder)}`);
  const projectId = () =>
    page.evaluate(async (path) => {
      const result = await window.torvan.project.getProjectId(path);
      return result.ok ? result.data : null;
    }, folder);
  await expect.poll(projectId).not.toBeNull();

  const client = await TestClient.signedIn(service);
  for (const title of ['Rent', 'Travel', 'Prices']) {
    const { id } = (await client.post('/core/conversations', { project_id: await projectId() })).body;
    await client.patch(`/core/conversations/${id}`, { title });
  }
  const history = page.getByRole('navigation').getByRole('button', { name: t('common:navigation.chat') });
  const conversations = page.locator('[data-conversation-id]');
  const row = (title: string) => conversations.filter({ hasText: title });
  await history.click();
  await expect(conversations).toHaveText([/Prices/, /Travel/, /Rent/]);

  await row('Rent').dragTo(row('Prices'), { targetPosition: { x: 60, y: 4 } });
  await expect(conversations).toHaveText([/Rent/, /Prices/, /Travel/]);
  await page.reload();
  await history.click();
  await expect(conversations).toHaveText([/Rent/, /Prices/, /Travel/]);

  const path = '/core/conversations/*/move';
  await client.post('/dev/trouble', { path, effect: { kind: 'status', status: 500 } });
  await row('Rent').dragTo(row('Travel'), { targetPosition: { x: 60, y: 28 } });
  await expect(page.getByText(t('chat:conversationMoveFailed'))).toBeVisible();
  await expect(conversations).toHaveText([/Rent/, /Prices/, /Travel/]);

  await row('Travel').getByRole('button').first().focus();
  await page.keyboard.press('Alt+ArrowUp');
  await expect(conversations).toHaveText([/Rent/, /Travel/, /Prices/]);
  await page.keyboard.press('Alt+ArrowDown');
  await expect(conversations).toHaveText([/Rent/, /Prices/, /Travel/]);

  await row('Travel').hover();
  await row('Travel')
    .getByRole('button', { name: t('file:rename') })
    .click();
  await page.keyboard.type(' Trips ');
  await page.keyboard.press('Enter');
  await expect(conversations).toHaveText([/Rent/, /Prices/, /Trips/]);
  await expect(row('Trips').getByRole('button').first()).toBeFocused();

  // The one on view takes the chat along.
  await row('Rent').click();
  await expect(page.getByText(t('chat:askTorvan'))).toBeVisible();
  await history.click();
  await row('Rent')
    .getByRole('button', { name: t('file:delete') })
    .press('Enter');
  await page.getByRole('button', { name: t('chat:delete'), exact: true }).press('Enter');
  await expect(conversations).toHaveText([/Prices/, /Trips/]);
  await expect(row('Prices').getByRole('button').first()).toBeFocused();
  await expect(page.getByText(t('chat:askTorvan'))).toBeHidden();
});

test('what was asked in another window is there for whoever comes back', async ({
  application,
  service,
  folder,
}) => {
  await makeFolders(folder, 'Minutes');
  await application.start();
  await signIn(application, service.account);
  for (const _window of ['first', 'second']) await openFolder(application, folder);
  const [, first, second] = (await application.windows('workspace', 3)) as [Page, Page, Page];
  const conversations = second.locator('[data-conversation-id]');
  const askAndWait = async (question: string) => {
    await ask(first, question);
    await expect(first.getByText(question).last()).toBeVisible();
    await expect(first.getByRole('button', { name: t('chat:cancel'), exact: true })).toBeHidden();
  };
  /** Whoever comes back while the page is still reading sees what was there before, and comes back again. */
  const seeOnReturn = (target: Locator) =>
    expect(async () => {
      await second.evaluate(() => window.dispatchEvent(new Event('focus')));
      await expect(target).toBeVisible({ timeout: 1000 });
    }).toPass();

  await second
    .getByRole('navigation')
    .getByRole('button', { name: t('common:navigation.chat') })
    .click();
  await expect(conversations).toHaveCount(0);
  await askAndWait('What do the minutes say?');
  await seeOnReturn(conversations);
  await conversations.click();
  await expect(second.getByText('What do the minutes say?').last()).toBeVisible();
  await askAndWait('And who wrote them?');
  await seeOnReturn(second.getByText('And who wrote them?'));
});
