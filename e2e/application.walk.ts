import { expect, test } from './fixtures.ts';

test('starts with the sign-in window and ends when it is closed', async ({ application }) => {
  test.skip(process.platform === 'darwin', 'On macOS the application outlives its windows');
  await application.start();
  const page = await application.window('auth');
  await expect(page.getByRole('button').first()).toBeVisible();
  const [window] = await application.shell.windows();
  await application.shell.closeWindow(window?.id ?? 0);
  await application.hasEnded();
});
