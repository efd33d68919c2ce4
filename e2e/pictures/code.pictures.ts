import { expect, scene } from './studio.ts';

scene('signed in', async ({ open, take, service }) => {
  const page = await open('code', service.account);
  await expect(page.getByText(service.account.email)).toBeVisible();
  await take(page, 'signed-in', { everySize: true });
});
