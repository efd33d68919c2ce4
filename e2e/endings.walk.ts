import { once } from 'node:events';
import { rm, writeFile } from 'node:fs/promises';
import { type AddressInfo, createServer } from 'node:net';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { runsOnElectron } from '#scripts/running/application.ts';
import { processesWith } from '#scripts/running/processes.ts';
import { TestClient } from '#service/testing/test-client.ts';
import type { Application } from './application.ts';
import { expect, test } from './fixtures.ts';
import { openFolder } from './steps/open-folder.ts';
import { signIn } from './steps/sign-in.ts';

const endings: Record<string, (application: Application) => Promise<void>> = {
  async 'its last window is closed'({ shell }) {
    test.skip(process.platform === 'darwin', 'On macOS the application outlives its windows');
    const [window] = await shell.windows();
    await shell.closeWindow(window?.id ?? 0);
  },
  async 'its user quits'({ shell }) {
    const menu = process.platform === 'darwin' ? 'Torvan' : 'File';
    await shell.clickMenuItem('application', menu, 'Quit Torvan');
  },
  'the system ends it': (application) => application.kill('SIGTERM'),
  'it is killed': (application) => application.kill('SIGKILL'),
  async 'its browser is killed'({ pages: [page] }) {
    test.skip(runsOnElectron(), 'Electron is its own browser');
    const devTools = await page?.context().browser()?.newBrowserCDPSession();
    const answer = await devTools?.send('SystemInfo.getProcessInfo');
    const browser = answer?.processInfo.find(({ type }) => type === 'browser');
    if (!browser) throw new Error('The application has no browser');
    process.kill(browser.id, 'SIGKILL');
  },
};

for (const [ending, end] of Object.entries(endings)) {
  test(`after ${ending} nothing runs on, and the next start finds its user signed in`, async ({
    application,
    service,
  }) => {
    await application.start();
    await signIn(application, service.account);
    await expect.poll(() => application.openWindowTypes()).toEqual(['workspace']);
    expect(await processesWith(application.userData)).not.toEqual([]);

    await end(application);
    await application.hasEnded();
    await expect.poll(() => processesWith(application.userData)).toEqual([]);

    await application.start();
    const workspace = await application.window('workspace');
    await expect(workspace.getByText(service.account.email)).toBeVisible();
    expect(await application.openWindowTypes()).toEqual(['workspace']);
  });
}

test('a user who wants to quit is asked about documents on their way, until there are none left', async ({
  application,
  service,
  folder,
}) => {
  const document = join(folder, 'minutes.md');
  await writeFile(document, '# Minutes');
  await new TestClient(service).post('/dev/trouble', { path: '/documents/upload/bulk', delay_ms: 20_000 });
  await application.start();
  await signIn(application, service.account);
  await openFolder(application, folder);
  const workspace = (await application.windows('workspace', 2)).at(-1) as Page;
  const projectId = await workspace.evaluate(async (path) => {
    const answer = await window.torvan.project.getProjectId(path);
    return (answer.ok && answer.data) || 0;
  }, folder);
  const isBusy = () =>
    workspace.evaluate(async (id) => {
      const answer = await window.torvan.docSync.getBusyState(id);
      return answer.ok && answer.data.hasLocalJobs;
    }, projectId);
  await expect.poll(isBusy).toBe(true);
  await application.shell.quit();
  await expect(workspace.getByText('Documents are being processed')).toBeVisible();
  await rm(document);
  // The window may close before it hears of the outcome.
  void workspace.evaluate((id) => window.torvan.docSync.refresh(id), projectId).catch(() => {});
  await application.hasEnded();
});

test.describe('while it still ends', () => {
  const silentServer = createServer();

  test.use({
    settings: async ({ service: _service }, use) => {
      await once(silentServer.listen(0, '127.0.0.1'), 'listening');
      const { port } = silentServer.address() as AddressInfo;
      await use({ errorReportingEnabled: true, errorReportingEndpoint: `http://key@127.0.0.1:${port}/1` });
      silentServer.close();
    },
  });

  test('the application can be started again', async ({ application }) => {
    // What went wrong is reported before the end, to somebody who says nothing.
    await application.start('torvan://auth/google/success?access_token=a');
    await application.window('auth');
    await application.shell.quit();
    // On a slow machine it comes too late to find the one before, and is the application itself.
    const launched = application.startAgain();
    await application.attach();
    await application.window('auth');
    await application.quit();
    await launched;
  });
});
