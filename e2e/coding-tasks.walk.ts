import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { type ScriptedAnswer, startScriptedModel } from '#service/testing/scripted-model.ts';
import { test as base, expect } from './fixtures.ts';
import { pressUntilGone } from './steps/press-until-gone.ts';
import { signIn } from './steps/sign-in.ts';
import { textsIn } from './texts.ts';

const t = textsIn('en');

interface Model {
  url: string;
  /** What it answers next. */
  script: ScriptedAnswer[];
}

/** The service hands the coding agent's questions on to a model that answers by a script. */
const test = base.extend<object, { model: Model }>({
  model: [
    // biome-ignore lint/correctness/noEmptyPattern: Playwright reads the names that a fixture needs from here.
    async ({}, use) => {
      const script: ScriptedAnswer[] = [];
      const { url, stop } = await startScriptedModel(
        ({ tools }) => (tools && script.shift()) || { says: 'Mend the sum' },
      );
      await use({ url, script });
      stop();
    },
    { scope: 'worker' },
  ],
  serviceSettings: [
    ({ model: { url } }, use) => use({ model: { url, names: ['coder'] } }),
    { scope: 'worker' },
  ],
});

const part = (page: Page, name: string) => page.locator(`[data-ui="code.${name}"]`);
const call = (name: string, input: Record<string, unknown>): ScriptedAnswer => ({ calls: [[name, input]] });

test('a bug is mended although the model fails, its user types in the same file, and the application ends', async ({
  application,
  service,
  folder,
  model,
}) => {
  const file = join(folder, 'sum.mjs');
  writeFileSync(file, 'export const sum = (a, b) => a - b;\n');
  const check = call('shell', {
    command: `node -e "import('./sum.mjs').then((m) => process.exit(m.sum(1, 1) - 2))"`,
  });
  const mend = call('edit', { path: 'sum.mjs', oldString: 'a - b', newString: 'a + b' });
  const say = async (page: Page, text: string, ...script: ScriptedAnswer[]) => {
    await expect(part(page, 'root')).toHaveAttribute('data-status', 'ready');
    model.script.splice(0, Number.POSITIVE_INFINITY, ...script);
    await part(page, 'composer').fill(text);
    await page.keyboard.press('Enter');
  };
  const allow = (page: Page) => pressUntilGone(part(page, 'approval.once'));
  const step = (page: Page, text: string) => part(page, 'tool').filter({ hasText: text }).last();

  await application.start();
  let page = await signIn(application, service.account);
  await page.getByRole('button', { name: t('code:mode.code'), exact: true }).click();
  await application.shell.answerNextDialog({ paths: [folder] });
  await part(page, 'folder.open').first().click();

  const busy = { refusal: { status: 429, body: '{"error":{"message":"Busy"}}' } };
  const read = call('read', { path: 'sum.mjs' });
  await say(page, 'Why is the sum wrong?', busy, { says: 'Let me', breaksOff: true }, check, read, mend, {
    says: 'You have changed [the file](sum.mjs:2).',
  });
  await allow(page);
  await expect(step(page, 'node -e')).toHaveAttribute('data-status', 'failed');
  await expect(page.getByRole('figure')).toContainText('a + b');
  writeFileSync(file, 'export const sum = (a, b) => a - b;\n// Mine.\n');
  await allow(page);
  await expect(step(page, 'edit')).toContainText(t('code:tool.outdated'));
  await page.getByRole('link', { name: 'the file' }).click();
  await expect(part(page, 'file').locator('[aria-current]')).toContainText('// Mine.');

  await say(page, 'Wait', call('shell', { command: 'sleep 600' }));
  await allow(page);
  await part(page, 'stop').click();
  await expect(part(page, 'notice')).toHaveText(t('code:turn.interrupted'));
  await application.quit();
  await application.start();
  page = await application.window('workspace');
  await page.getByRole('button', { name: t('code:mode.code'), exact: true }).click();
  await part(page, 'folders.item').click();
  await part(page, 'sessions.item').click();
  await expect(part(page, 'message.user')).toHaveCount(2);

  await say(page, 'Mend it now', read, mend, check, { says: 'It adds up.' });
  await allow(page);
  await expect(part(page, 'approval.once')).toBeVisible();
  await allow(page);
  await expect(step(page, 'node -e')).toHaveAttribute('data-status', 'ok');
  await expect(part(page, 'message.assistant').last()).toHaveText('It adds up.');
  expect(readFileSync(file, 'utf8')).toBe('export const sum = (a, b) => a + b;\n// Mine.\n');
  await application.quit();
});
