import { developmentScene as scene } from './development-scene.ts';
import { expect } from './studio.ts';

scene('the coding agent at work', async ({ page, developmentPages, language, t, take }) => {
  const open = async (agent: string) => {
    // What was open in the scene before would come back.
    await page.evaluate(() => sessionStorage.clear()).catch(() => {});
    await developmentPages.open(page, { language, agent });
  };
  const part = (name: string) => page.locator(`[data-ui="code.${name}"]`);
  await page.setViewportSize({ width: 1440, height: 900 });

  await open('asking');
  await expect(part('approval.once')).toBeVisible();
  await page
    .getByRole('button', { name: t('code:tool.showOutput') })
    .last()
    .click();
  await page.getByRole('button', { name: /test_stock\.py/ }).click();
  await take(page, 'asking');
  await page.setViewportSize({ width: 900, height: 600 });
  await take(page, 'asking-small');
  await page.setViewportSize({ width: 1440, height: 900 });

  await open('done');
  await part('terminal.toggle').click();
  await expect(page.locator('.xterm-rows')).toContainText('Serving HTTP');
  await part('side.tab.preview').click();
  await take(page, 'done');
  await page.getByRole('textbox', { name: t('code:preview.title') }).fill('shop.example.com');
  await page.keyboard.press('Enter');
  await expect(page.getByText(t('code:preview.localOnly'))).toBeVisible();
  await take(page, 'refused-preview');

  await open('requests');
  await expect(part('approval')).toHaveCount(3);
  await take(page, 'requests');

  await open('steps');
  await expect(part('plan')).toBeVisible();
  await take(page, 'steps');

  await open('retrying');
  await expect(part('activity')).toHaveAttribute('data-phase', 'retrying');
  await take(page, 'retrying');

  await open('failed');
  await expect(part('error')).toBeVisible();
  await take(page, 'failed');

  await open('new');
  await part('access.toggle').click();
  await page.getByRole('button', { name: t('code:git.newBranch') }).click();
  await take(page, 'new');
});
