/*
 * Photographs computer control in the chat, on its settings page and in the settings dialog of the
 * workspace. The first two scenes use development pages, where a small helper turns a query into
 * the state to show. The last scene has no such query: it writes the settings through the config
 * of the window before it opens the dialog, and sets them back at the end.
 */
import { developmentScene } from './development-scene.ts';
import { expect, scene } from './studio.ts';

developmentScene('computer control in the chat', async ({ page, developmentPages, language, take }) => {
  // The query is spread last, so a call can add to these defaults or override them.
  const open = (query: Record<string, string>) =>
    developmentPages.open(page, { language, system: 'mac', ...query });
  await page.setViewportSize({ width: 1186, height: 640 });
  await open({ computer: 'all' });
  await expect(page.locator('[data-ui="computer-use-permissions.rows"]')).toBeVisible();
  await take(page, 'all');

  // The height of the smallest window.
  await page.setViewportSize({ width: 400, height: 600 });
  for (const card of ['start', 'permission']) {
    await open({ computer: 'chat', card });
    await expect(page.getByRole('group')).toBeVisible();
    // Waiting for the full count keeps a half-filled list out of the picture: two entries beside a
    // card, three while at work.
    await expect(page.getByRole('article').getByRole('listitem')).toHaveCount(2);
    await take(page, `chat-${card}`);
  }
  await open({ computer: 'chat' });
  await expect(page.getByRole('status')).toBeVisible();
  await expect(page.getByRole('listitem')).toHaveCount(3);
  await take(page, 'chat-at-work');
});

developmentScene(
  'the settings for computer control',
  async ({ page, developmentPages, language, t, take }) => {
    // No system is set here, unlike in the chat scene; the states that depend on it pass 'old' or
    // 'mac' themselves.
    const open = (query: Record<string, string>) =>
      developmentPages.open(page, { language, computer: 'settings', ...query });
    // Adds the common prefix, so part('apps.item') looks for computer-use-apps.item.
    const part = (name: string) => page.locator(`[data-ui="computer-use-${name}"]`);
    await page.setViewportSize({ width: 496, height: 600 });

    await open({ mode: 'ask' });
    await part('apps.add-button').click();
    await expect(part('app-picker.item').first()).toBeVisible();
    await take(page, 'picker');
    await part('app-picker.search').fill('time sheet');
    await take(page, 'picker-no-match');

    // Both states show in the same status element, so one wait serves for either, and the query
    // alone decides which is seen.
    for (const list of ['loading', 'failed']) {
      await open({ mode: 'ask', list });
      await part('apps.add-button').click();
      await expect(part('app-picker.status')).toBeVisible();
      await take(page, `picker-${list}`);
    }

    await open({ mode: 'off' });
    await expect(part('apps.item')).toHaveCount(2);
    await take(page, 'off');
    await open({ mode: 'allow_all', apps: 'none' });
    await expect(page.getByRole('note')).toBeVisible();
    await take(page, 'allow-all');
    await open({ mode: 'ask', system: 'old' });
    await expect(part('permissions.os-unsupported')).toBeVisible();
    await take(page, 'old-macos');

    // Starts from 'off' so that choosing 'ask' is a real change, which brings up the dialog about
    // permissions. Putting it off with the later button uncovers the page for the second picture.
    await open({ mode: 'off', system: 'mac' });
    await expect(part('permissions.root')).toBeVisible();
    await page.getByRole('radio', { name: t('browser:settings.computerMode.ask') }).click();
    await expect(part('permissions.dialog')).toBeVisible();
    await take(page, 'permissions-dialog');
    await part('permissions.dialog-later').click();
    await take(page, 'permissions');
  },
);

scene('the page for computer control in the settings dialog', async ({ open, take, t, service }) => {
  const page = await open('workspace', service.account);
  // Runs inside the page, where the config is reached through window. The two apps are the two
  // entries that the dialog must list below.
  await page.evaluate(async () => {
    const { config } = window.torvan;
    const apps = ['Warehouse Stock', 'Mail'].map((name) => ({ id: name, name }));
    await config.set('computerUse.mode', 'ask');
    await config.set('computerUse.allowedApps', apps);
  });
  await page.locator('[data-ui="user-menu.button"]').click();
  await page.getByRole('menuitem', { name: t('common:settings'), exact: true }).click();
  await page.getByRole('tab', { name: t('browser:settings.computerTitle') }).click();
  await expect(page.locator('[data-ui="computer-use-apps.item"]')).toHaveCount(2);
  await take(page, 'settings');
  await page.setViewportSize({ width: 900, height: 600 });
  await take(page, 'settings-small');
  // Turns the mode off and empties the list, so that the choices made for these pictures do not
  // stay in the config.
  await page.evaluate(async () => {
    await window.torvan.config.set('computerUse.mode', 'off');
    await window.torvan.config.set('computerUse.allowedApps', []);
  });
});
