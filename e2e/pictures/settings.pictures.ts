/*
 * Pictures the settings: general, integrations, instructions, notifications, databases and the
 * rules of synchronisation. States that are hard to reach are staged in two ways: the service is
 * told through `/dev/trouble` what to answer, or the page's own requests are intercepted with
 * route. The window, the service and the account are shared with other scenes of the worker, so
 * what a scene stages has to be undone before the next one.
 */
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { TestClient } from '#service/testing/test-client.ts';
import type { DatabaseServer } from '#shared/service-api/databases.ts';
import { expect, scene } from './studio.ts';

/**
 * The exact name keeps menu items that merely contain it from matching as well.
 */
async function openSettings(page: Page, name: string): Promise<void> {
  await page.locator('[data-ui="user-menu.button"]').click();
  await page.getByRole('menuitem', { name, exact: true }).click();
}

scene('settings', async ({ open, take, t, service }) => {
  const page = await open('workspace', service.account);
  await expect(page.getByText(service.account.email)).toBeVisible();
  await openSettings(page, t('common:settings'));
  // The version is shown only after it has been looked up, so the picture waits for it.
  await expect(page.getByText(t('settings:latestVersion'))).toBeVisible();
  await take(page, 'general', { everySize: true });

  await page.getByRole('button', { name: t('settings:edit') }).click();
  await take(page, 'name');
  await page.getByRole('button', { name: t('settings:changePassword') }).click();
  await take(page, 'password');
  await page
    .getByRole('button', { name: t('settings:cancel') })
    .last()
    .click();

  await page.getByRole('tab', { name: t('settings:integrations') }).click();
  const connect = page.getByRole('button', { name: t('settings:connectIntegration') });
  // The buttons can't be used from the start, and a picture taken before would show them disabled.
  await expect(connect.first()).toBeEnabled();
  await take(page, 'apps');
  // The locator is resolved anew for each click, so first and last refer to the buttons that carry
  // this name at that moment.
  await connect.first().click();
  await connect.last().click();
  await expect(page.getByText(t('settings:notionWaitingForApproval'))).toBeVisible();
  await take(page, 'apps-waiting');
});

scene('instructions and notifications', async ({ open, take, t, service, language }) => {
  const client = await TestClient.signedIn(service);
  const page = await open('workspace', service.account);
  // Reads the real settings before the route is set, so that the staged answer differs from them
  // in one value only.
  const settings = await page.evaluate(async () => (await fetch('./build-settings.json')).json());
  const onPremisesUpdateOrigin = 'https://torvan.dawnwhale.example';
  await page.route('**/build-settings.json', (route) =>
    route.fulfill({ json: { ...settings, onPremisesUpdateOrigin } }),
  );
  // The page has already read its settings, so the changed ones take effect only after it is
  // loaded again.
  await page.reload();
  await openSettings(page, t('common:settings'));
  await page.getByRole('button', { name: t('settings:managedUpdatesDownloads') }).scrollIntoViewIfNeeded();
  await take(page, 'company-updates');
  await page.getByRole('tab', { name: t('settings:agent.title') }).click();
  const field = page.getByRole('textbox', { name: t('settings:agent.instructionsTitle') });
  // Relies on an account without instructions, which the last line of the scene restores for the
  // next language.
  await take(page, 'instructions-none');
  await field.fill(
    language === 'ko'
      ? '재무팀에서 일합니다. 금액은 천 원 단위로, 짧게 답해 주세요.'
      : 'I work in finance. Show amounts in thousands and answer briefly.',
  );
  await page.getByRole('button', { name: t('settings:save') }).click();
  await expect(page.getByText(t('settings:agent.saved'))).toBeVisible();
  await take(page, 'instructions', { everySize: true });
  await page.getByRole('tab', { name: t('settings:notifications.tab') }).click();
  await take(page, 'notifications', { everySize: true });
  // The same page is used for later scenes, and a route left on it would change their settings
  // too.
  await page.unrouteAll();
  await client.put('/users/me/instructions', { text: '' });
});

scene('connected apps', async ({ open, take, t, service }) => {
  const client = new TestClient(service);
  const connected_at = '2025-06-10T08:31:00Z';
  // One connection that works and one that has expired, the latter also without a workspace name.
  const integrations = [
    {
      id: 1,
      provider: 'notion',
      auth_type: 'mcp_oauth',
      status: 'active',
      connected_at,
      workspace_name: 'Dawnwhale',
    },
    {
      id: 2,
      provider: 'kelbrin',
      auth_type: 'mcp_oauth',
      status: 'expired',
      connected_at,
      workspace_name: null,
    },
  ];
  const answer = { path: '/integrations', times: 100, effect: { kind: 'answer', body: { integrations } } };
  // Has to come before the page opens, so that the first request for integrations already gets
  // this answer.
  await client.post('/dev/trouble', answer);
  const page = await open('workspace', service.account);
  await openSettings(page, t('common:settings'));
  await page.getByRole('tab', { name: t('settings:integrations') }).click();
  await expect(page.getByRole('tabpanel').getByText('Dawnwhale')).toBeVisible();
  await take(page, 'apps-connected');
  await client.delete('/dev/trouble');
});

scene('business databases', async ({ open, take, t, service, language }) => {
  const client = new TestClient(service);
  // The cast promises the compiler four names in this order; a further language would need the
  // same four.
  const [orders, accounting, support, shop] = {
    en: ['Orders and stock', 'Accounting', 'Customer service', 'Old web shop'],
    ko: ['주문·재고', '회계', '고객센터', '예전 쇼핑몰'],
  }[language] as [string, string, string, string];
  const account = { username: 'mina.park', verified_at: '2025-06-10T08:31:00Z' };
  const none = { username: null, verified_at: null, databases: [] };
  // Replaces the list of servers. Earlier entries are deleted first, so that no older list or
  // refusal answers in its place. Each server gets its position as id, '0' for the first, and
  // values missing from it are taken from `none`.
  const offer = async (servers: readonly Partial<DatabaseServer>[]) => {
    const body = { servers: servers.map((server, index) => ({ ...none, id: `${index}`, ...server })) };
    await client.delete('/dev/trouble');
    const trouble = { path: '/databases/servers', times: 100, effect: { kind: 'answer', body } };
    await client.post('/dev/trouble', trouble);
  };
  // Accounting comes second and so gets the id '1', which the paths for the refused and the
  // unanswered sign-in contain. Moving it would break both.
  await offer([
    {
      ...account,
      name: orders,
      state: 'ready',
      databases: [
        { name: 'orders', state: 'ready' },
        { name: 'stock', state: 'pending' },
        { name: 'returns_2024', state: 'no_access' },
      ],
    },
    { name: accounting, state: 'login_required' },
    { name: shop, state: 'stopped' },
  ]);
  const page = await open('workspace', service.account);
  // Needed again after each reload, since that closes the settings.
  const openTab = async () => {
    await openSettings(page, t('common:settings'));
    await page.getByRole('tab', { name: t('settings:database.title') }).click();
  };
  await openTab();
  await expect(page.getByText('returns_2024')).toBeVisible();
  await take(page, 'databases', { everySize: true });

  // The same locator first finds the button that opens the form and later the one that sends it.
  const signIn = page.getByRole('button', { name: t('settings:database.login') });
  await signIn.click();
  await page.getByText(t('settings:database.advanced')).click();
  const password = page.getByRole('textbox', { name: t('settings:database.password') });
  await page.getByRole('textbox', { name: t('settings:database.username') }).fill('mina.park');
  await password.fill('0123456789');
  await take(page, 'databases-sign-in', { everySize: true });
  // Adds a refusal for one path without deleting anything, so the list of servers stays on offer
  // beside it.
  const refuse = (path: string, status: number, error_code: string) =>
    client.post('/dev/trouble', {
      path,
      times: 100,
      effect: { kind: 'answer', status, body: { detail: 'Refused', error_code } },
    });
  await refuse('/databases/servers/1/account', 422, 'database_sign_in_refused');
  await signIn.click();
  await expect(page.getByRole('alert')).toBeVisible();
  await take(page, 'databases-refused');
  // The handler neither answers nor passes the request on. The sign-in therefore stays under way
  // for as long as the picture needs, and the refusal staged in the service is not reached.
  await page.route('**/databases/servers/1/account', () => {});
  await password.fill('0123456789');
  await signIn.click();
  await expect(page.getByText(t('settings:database.connectingServer'))).toBeVisible();
  await take(page, 'databases-signing-in');

  // Leaves the form and its unanswered request behind before the next list is offered.
  await page.reload();
  // Index 0 gives 'collecting' and index 1 'unavailable'; from index 2 on the lookup yields
  // undefined, so the other 198 are 'pending'.
  const manyDatabases = Array.from({ length: 200 }, (_, index) => ({
    name: `branch_${index}`,
    state: (['collecting', 'unavailable'] as const)[index] ?? ('pending' as const),
  }));
  // Two servers share a name and differ only in their ids '0' and '2'. The last name is repeated
  // twelve times, 204 characters in English, to show how a very long one is laid out.
  await offer([
    { ...account, name: orders, state: 'ready', databases: manyDatabases },
    { ...account, name: accounting, state: 'login_expired' },
    { ...account, name: orders, state: 'unavailable' },
    { ...account, name: support, state: 'no_access' },
    { ...account, name: `${support} `.repeat(12), state: 'ready' },
  ]);
  await openTab();
  await expect(page.getByText('branch_0')).toBeVisible();
  await take(page, 'databases-many');
  // The 200 databases of the first server push the others out of view, so the last one is scrolled
  // to.
  await page.getByRole('article').last().scrollIntoViewIfNeeded();
  await take(page, 'databases-states');

  await page.reload();
  await offer([]);
  await openTab();
  await expect(page.getByText(t('settings:database.empty'))).toBeVisible();
  await take(page, 'databases-none');

  await page.reload();
  // The empty list was offered under the same path as the refusal that follows, so it has to go
  // first.
  await client.delete('/dev/trouble');
  await refuse('/databases/servers', 403, 'databases_disabled');
  await openTab();
  await expect(page.getByText(t('settings:database.serverDisabled'))).toBeVisible();
  await take(page, 'databases-disabled');
  await client.delete('/dev/trouble');
});

scene('rules of synchronisation', async ({ open, take, t, service, folder }) => {
  const page = await open('workspace', service.account);
  const path = join(folder, 'Dawnwhale UK');
  await mkdir(path);
  // The function runs in the page and can't see the variables of the scene, so the path is handed
  // over as an argument.
  const settings = await page.evaluate(async (shownPath) => {
    const { config, project } = window.torvan;
    const connection = await project.getProjectId(shownPath);
    // Falls back to 0 when the folder could not be connected.
    const projectId = (connection.ok && connection.data) || 0;
    // Writes the same rules for the whole application and for this project: with the id 7 the
    // second round would set 'project.7.includePatterns' and its siblings.
    for (const key of ['sync', `project.${projectId}`] as const) {
      await config.set(`${key}.pollingIntervalSec`, 120);
      await config.set(`${key}.includePatterns`, ['Contracts/**', '*.{pdf,docx}']);
      await config.set(`${key}.excludePatterns`, ['Temp/**', '*.tmp']);
    }
    return (await fetch('./build-settings.json')).json();
  }, path);
  await page.route('**/build-settings.json', (route) =>
    route.fulfill({ json: { ...settings, customSyncConfig: true } }),
  );
  // Loading the page anew both opens the folder and makes it read the intercepted settings.
  await page.goto(`${page.url()}?projectPath=${encodeURIComponent(path)}`);
  await openSettings(page, t('common:settings'));
  await page
    .getByRole('button', { name: t('settings:patternHelp.title') })
    .first()
    .click();
  await take(page, 'rules');
  await page.keyboard.press('Escape');
  await page.getByRole('tab', { name: t('settings:dataManagement') }).click();
  await take(page, 'project', { everySize: true });
  // Takes the intercepted settings off the page, which goes on to the next scene.
  await page.unrouteAll();
  // The folders of other scenes are read whole.
  await page.evaluate(async () => {
    await window.torvan.config.set('sync.includePatterns', []);
    await window.torvan.config.set('sync.excludePatterns', []);
  });
});
