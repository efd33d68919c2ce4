import { expect, scene } from './studio.ts';

scene('signed in', async ({ open, take, service }) => {
  const page = await open('workspace', service.account);
  await expect(page.getByText(service.account.email)).toBeVisible();
  await take(page, 'signed-in', { everySize: true });
});

scene('signed out meanwhile', async ({ open, take, t }) => {
  const page = await open('workspace');
  await expect(page.getByRole('button', { name: t('common:user') })).toBeVisible();
  await take(page, 'signed-out');
});
