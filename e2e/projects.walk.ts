import { basename } from 'node:path';
import type { Page } from '@playwright/test';
import { expect, test } from './fixtures.ts';
import { signIn } from './steps/sign-in.ts';
import { textsIn } from './texts.ts';

const t = textsIn('en');

/** The launcher closes before it hears of the outcome. */
async function openWorkspaceWindow(launcher: Page, folder: string | null): Promise<void> {
  await launcher.evaluate((path) => window.torvan.project.openWorkspaceWindow(path), folder).catch(() => {});
}

test('a connected folder is offered wherever folders are opened, and takes the place of the launcher', async ({
  application,
  service,
  folder,
}) => {
  await application.start();
  const home = await signIn(application, service.account);
  const connection = await home.evaluate((path) => window.torvan.project.getProjectId(path), folder);
  expect(connection).toEqual({ ok: true, data: expect.any(Number) });
  expect(JSON.stringify(await application.shell.menu('application'))).toContain(basename(folder));
  await application.quit();

  await application.start();
  const launcher = await application.window('project-launcher');
  const recent = await launcher.evaluate(() => window.torvan.project.getRecentProjects(10));
  expect(recent).toMatchObject({ ok: true, data: { projectPaths: [folder] } });

  const path = [t('menu:file'), t('menu:recentProjects'), basename(folder), t('menu:openInNewWindow')];
  await application.shell.clickMenuItem('application', ...path);
  const workspace = await application.window('workspace');
  // The workspace has nothing yet that it could fail to save, so a page that answers nothing takes its place.
  await workspace.goto(new URL('code.html', workspace.url()).href);
  await workspace.evaluate(async (shownPath) => {
    window.torvan.window.setListener('requestClosePreparation', ({ requestId }) =>
      window.torvan.window.completeClosePreparation(requestId, false),
    );
    await window.torvan.project.registerProject(shownPath);
  }, folder);

  const { shell } = application;
  const askedAboutCanvas = async () =>
    (await shell.dialogs()).filter(({ message }) => message === t('common:canvas.closeUnsaved')).length;
  const windows = await shell.windows();
  await shell.closeWindow(windows.find(({ url }) => url.includes('code.html'))?.id ?? 0);
  await expect.poll(askedAboutCanvas).toBe(1);
  await openWorkspaceWindow(launcher, null);
  expect(await askedAboutCanvas()).toBe(2);
  expect(await application.openWindowTypes()).toEqual(['code', 'project-launcher']);
  await application.shell.answerNextDialog({ button: t('common:canvas.closeDiscard') });
  await openWorkspaceWindow(launcher, null);
  await expect.poll(() => application.openWindowTypes()).toEqual(['workspace']);
});
