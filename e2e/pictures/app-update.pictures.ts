import { chmod, mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { ReleaseServer } from '#main/core/updater/testing/release-server.ts';
import { chooseLanguage } from '../steps/choose-language.ts';
import { expect, inEveryLanguage, studio } from './studio.ts';

/** The updater tells how far it is once a second. */
const PROGRESS_INTERVAL_MS = 1100;
const INSTALLATION_SECONDS = 3;

const withUpdates = studio.extend<{ releases: ReleaseServer; folder: string }>({
  // biome-ignore lint/correctness/noEmptyPattern: Playwright reads the names that a fixture needs from here.
  releases: async ({}, use) => {
    const releases = new ReleaseServer();
    await releases.listen();
    await use(releases);
    releases.close();
  },
  // biome-ignore lint/correctness/noEmptyPattern: Playwright reads the names that a fixture needs from here.
  folder: async ({}, use) => {
    const folder = await mkdtemp(join(tmpdir(), 'torvan-installed-'));
    await use(folder);
    await rm(folder, { recursive: true, force: true });
  },
  settings: ({ releases }, use) =>
    use({ autoUpdateEnabled: true, updateFeedUrl: `http://127.0.0.1:${releases.port}` }),

  /** Installing moves the new program to the place of the old one, here on a very slow disk. */
  environment: async ({ folder }, use) => {
    const installedProgram = join(folder, 'Torvan.AppImage');
    await writeFile(installedProgram, '');
    await mkdir(join(folder, 'bin'));
    await writeFile(join(folder, 'bin/mv'), `#!/bin/sh\nsleep ${INSTALLATION_SECONDS}\n`);
    await chmod(join(folder, 'bin/mv'), 0o755);
    await use({
      APPIMAGE: installedProgram,
      XDG_CACHE_HOME: folder,
      PATH: join(folder, 'bin') + delimiter + process.env.PATH,
    });
  },
});

const scene = inEveryLanguage(withUpdates);

scene('an update', async ({ application, releases, language, take, t }) => {
  const { promise: finished, resolve: finish } = Promise.withResolvers<void>();
  releases.answerInstaller = async (_request, response) => {
    const { installer } = releases;
    response.writeHead(200, { 'content-length': installer.length });
    response.write(installer.slice(0, 16));
    await sleep(PROGRESS_INTERVAL_MS);
    response.write(installer.slice(16, 17));
    await finished;
    response.end(installer.slice(17));
  };
  await application.start();
  const page = await application.window('app-update');
  await chooseLanguage(page, language);
  await take(page, 'ready');
  await page.getByRole('button', { name: t('settings:updateTroubleLink') }).click();
  await take(page, 'troubleshooting');
  await page.getByRole('button', { name: t('settings:back') }).click();
  await page.getByRole('button', { name: t('settings:downloadAndRestart') }).click();
  await expect(page.getByText(/[1-9]\d%/)).toBeVisible();
  await take(page, 'downloading');
  finish();
  await expect(page.getByText(t('settings:restarting'))).toBeVisible();
  await take(page, 'installing');
});

scene('a damaged update', async ({ application, releases, language, take, t }) => {
  releases.answerInstaller = (_request, response) => response.end('something else');
  await application.start();
  const page = await application.window('app-update');
  await chooseLanguage(page, language);
  await page.getByRole('button', { name: t('settings:downloadAndRestart') }).click();
  await expect(page.getByRole('alert')).toBeVisible();
  await take(page, 'error');
});
