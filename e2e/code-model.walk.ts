import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { expect } from './fixtures.ts';
import { pressUntilGone } from './steps/press-until-gone.ts';
import { test } from './steps/scripted-model.ts';
import { signIn } from './steps/sign-in.ts';
import { textsIn } from './texts.ts';

const t = textsIn('en');

const part = (page: Page, name: string) => page.locator(`[data-ui="code.${name}"]`);

test('the coding agent changes a file with the language model of the chat', async ({
  application,
  service,
  folder,
  script,
}) => {
  const file = join(folder, 'greeting.txt');
  await writeFile(file, 'Hello Mina\n');
  await application.start();
  const page = await signIn(application, service.account);
  await page.getByRole('button', { name: t('code:mode.code'), exact: true }).click();
  await application.shell.answerNextDialog({ paths: [folder] });
  await part(page, 'folder.open').click();
  await expect(part(page, 'root')).toHaveAttribute('data-status', 'ready');
  script.push(
    () => ({ calls: [['read', { path: file }]] }),
    () => ({ calls: [['edit', { path: file, oldString: 'Mina', newString: 'Jun' }]] }),
    () => ({ says: 'Jun is greeted now.' }),
  );
  await part(page, 'composer').fill('Greet Jun instead');
  await page.keyboard.press('Enter');
  await pressUntilGone(part(page, 'approval.once'));
  await expect(part(page, 'message.assistant').last()).toContainText('Jun is greeted now.');
  expect(await readFile(file, 'utf8')).toBe('Hello Jun\n');
});
