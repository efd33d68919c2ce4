import type { Page } from '@playwright/test';
import { serveTestWebsites, testCertificateEnv } from '#chromium-shell/testing/test-websites.ts';
import { expect, test } from './fixtures.ts';
import { openProject } from './steps/open-project.ts';
import { pressUntilGone } from './steps/press-until-gone.ts';
import { signIn } from './steps/sign-in.ts';
import { LABORATORY, waterLaboratory } from './steps/water-laboratory.ts';
import { textsIn } from './texts.ts';

test.use({ environment: testCertificateEnv });

const t = textsIn('en');
const closeKeys = 'ControlOrMeta+w';
const part = (page: Page, name: string) => page.locator(`[data-ui="${name}"]`);

test('in a web page, the keys that close a tab close the page and then the browser, but not the window', async ({
  application,
  service,
  folder,
}) => {
  const sites = await serveTestWebsites({ [LABORATORY]: waterLaboratory('en').site });
  const page = await openProject({ application, service, folder }, { 'a.txt': 'Water' }, sites.switches);
  await page.getByRole('button', { name: t('content:mainContent.browser.openButton') }).click();
  const tabs = part(page, 'embedded-browser.tab');
  const open = async (count: number) => {
    await part(page, 'embedded-browser.address').fill(`https://${LABORATORY}/request`);
    await part(page, 'embedded-browser.address').press('Enter');
    await expect(tabs).toHaveText(Array(count).fill('Request a certificate'));
  };
  await open(1);
  await part(page, 'embedded-browser.new-tab').click();
  await open(2);
  await page.locator('webview[data-state="shown"]').click();
  await page.keyboard.press(closeKeys);
  await expect(tabs).toHaveCount(1);
  // The next page has the keyboard now.
  await page.keyboard.press(closeKeys);
  await expect(part(page, 'embedded-browser.panel')).toHaveCount(0);
  expect(await application.openWindowTypes()).toEqual(['workspace']);
  sites.close();
});

test('in code mode they close the preview first, and the window only when the agent may be stopped', async ({
  application,
  service,
  folder,
}) => {
  await application.start();
  const page = await signIn(application, service.account);
  await page.getByRole('button', { name: t('code:mode.code'), exact: true }).click();
  await application.shell.answerNextDialog({ paths: [folder] });
  await part(page, 'code.folder.open').first().click();
  await expect(part(page, 'code.root')).toHaveAttribute('data-status', 'ready');
  await part(page, 'code.composer').fill('tool shell {"command":"sleep 600"}');
  await page.keyboard.press('Enter');
  await pressUntilGone(part(page, 'code.approval.once'));

  await part(page, 'code.side.tab.preview').click();
  await page.locator('webview').click();
  await page.keyboard.press(closeKeys);
  await expect(part(page, 'code.side.tab.changes')).toHaveAttribute('aria-selected', 'true');

  const question = page.getByRole('dialog', { name: t('common:closeConfirm.agentTitle') });
  await page.keyboard.press(closeKeys);
  await question.getByRole('button', { name: t('common:closeConfirm.cancel') }).click();
  await expect(question).toHaveCount(0);
  await expect(part(page, 'code.root')).toHaveAttribute('data-status', 'running');
  await page.keyboard.press(closeKeys);
  await question.getByText(t('common:closeConfirm.confirm'), { exact: true }).click();
  await application.hasEnded();
});
