import { writeFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { expect, test } from './fixtures.ts';
import { questionField } from './steps/ask.ts';
import { textsIn } from './texts.ts';

const t = textsIn('en');

test('a newcomer reaches a first folder by keyboard alone, and comes back to it with one key', async ({
  application,
  service,
  folder,
}) => {
  await writeFile(join(folder, 'notes.md'), '# Notes');
  await application.start();
  const welcome = await application.window('auth');
  await expect(welcome.getByRole('button', { name: t('auth:loginOrSignup') })).toBeFocused();
  await welcome.keyboard.press('Enter');
  await expect(welcome.getByRole('textbox', { name: t('auth:email') })).toBeFocused();
  await welcome.keyboard.type(service.account.email);
  await welcome.keyboard.press('Tab');
  await welcome.keyboard.type(service.account.password);
  await welcome.keyboard.press('Enter');

  const workspace = await application.window('workspace');
  const browse = workspace.getByRole('button', { name: t('content:mainContent.selectFolderFromComputer') });
  await expect(browse).toBeFocused();
  await application.shell.answerNextDialog({ paths: [folder] });
  await workspace.keyboard.press('Enter');
  const guide = workspace.getByRole('dialog');
  await expect(guide).toBeVisible();
  for (const button of ['next', 'next', 'close'] as const) {
    await expect(guide.getByText(t(`common:${button}`), { exact: true })).toBeFocused();
    await workspace.keyboard.press('Enter');
  }
  await expect(guide).toBeHidden();
  await expect(workspace.getByRole('heading', { name: t('content:mainContent.searchPrompt') })).toBeVisible();
  await expect(questionField(workspace)).toBeFocused();
  await expect(workspace).toHaveTitle(basename(folder));
  await application.quit();

  await application.start();
  const launcher = await application.window('project-launcher');
  await expect(launcher.getByRole('button', { name: basename(folder) })).toBeFocused();
  // The window closes before the key is up again.
  await launcher.keyboard.press('Enter').catch(() => {});
  await expect(await application.window('workspace')).toHaveTitle(basename(folder));
});
