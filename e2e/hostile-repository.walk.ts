import { createHostileRepository } from '#main/features/code/testing/hostile-repository.ts';
import { expect, test } from './fixtures.ts';
import { signIn } from './steps/sign-in.ts';
import { textsIn } from './texts.ts';

const t = textsIn('en');

test('a downloaded repository runs nothing while people work with it', async ({ application, service }) => {
  test.skip(process.platform === 'win32', 'What it would run is a shell script.');
  const hostile = createHostileRepository();
  try {
    // The others keep people from committing or pushing.
    for (const trap of hostile.traps('')) if (!trap.fails) trap.set();
    hostile.set(hostile.folder, { 'user.name': 'Mina', 'user.email': 'mina@example.com' });
    await application.start();
    const page = await signIn(application, service.account);
    const part = (name: string) => page.locator(`[data-ui="code.${name}"]`);
    await page.getByRole('button', { name: t('code:mode.code'), exact: true }).click();
    await application.shell.answerNextDialog({ paths: [hostile.folder] });
    await part('folder.open').first().click();
    await expect(part('root')).toHaveAttribute('data-status', 'ready');
    await part('composer').fill('What is in this folder?');
    await page.keyboard.press('Enter');
    await expect(part('message.assistant').last()).toContainText('a.txt');

    const side = part('side');
    for (const name of ['a.txt', 'b.txt', 'nested', 'new.txt']) {
      await side.getByRole('button', { name }).click();
      await expect(side.getByRole('figure')).toContainText(name === 'nested' ? 'Subproject commit' : 'two');
    }
    await side.getByRole('textbox', { name: t('code:git.messagePlaceholder') }).fill('second');
    await side.getByRole('button', { name: t('code:git.commit', { count: 4 }) }).click();
    await expect(side.getByText(t('code:git.clean'))).toBeVisible();
    await side.getByRole('button', { name: t('code:git.newBranch') }).click();
    await side.getByPlaceholder(t('code:git.branchPlaceholder')).fill('next');
    await page.keyboard.press('Enter');
    await expect(side.getByText('next', { exact: true })).toBeVisible();
    await side.getByRole('button', { name: t('code:git.push'), exact: true }).click();
    await expect.poll(() => hostile.git(hostile.remote, 'branch', '--list', 'next')).toContain('next');
    expect(hostile.ran()).toBe('');
  } finally {
    await application.quit();
    hostile.remove();
  }
});
