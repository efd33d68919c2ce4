import { serverPids } from '#main/features/code/agent/testing/server-pids.ts';
import { expect, test } from './fixtures.ts';
import { pressUntilGone } from './steps/press-until-gone.ts';
import { signIn } from './steps/sign-in.ts';

test('what the coding agent runs ends with its window', async ({ application, service, folder }) => {
  test.skip(process.platform !== 'linux', 'Only there the test finds the agent server of a folder.');
  await application.start();
  const first = await signIn(application, service.account);
  await application.shell.answerNextDialog({ paths: [folder] });
  await first.evaluate(async () => {
    const chosen = await window.torvan.code.pickFolder();
    if (chosen.ok && chosen.data !== null) await window.torvan.code.openWindow(chosen.data);
  });
  const page = await application.window('code');
  await expect(page.locator('[data-ui="code.root"]')).toHaveAttribute('data-status', 'ready');
  await page.locator('[data-ui="code.composer"]').fill('tool shell {"command":"sleep 600"}');
  await page.keyboard.press('Enter');
  await pressUntilGone(page.locator('[data-ui="code.approval.once"]'));
  expect(await serverPids(folder)).toHaveLength(1);
  await page.close();
  await expect.poll(() => serverPids(folder)).toEqual([]);
  expect(await application.openWindowTypes()).toEqual(['workspace']);
});
