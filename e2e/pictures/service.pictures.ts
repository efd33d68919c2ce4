/*
 * Pictures the service's own pages in the browser: the confirmed address, the new password, a link
 * that is used up, and the sign-in with Google as the tests play it. The steps build on each
 * other, since the reset needs the account that was registered first.
 */
import { DEVELOPER_CODE } from '#service/testing/start-service.ts';
import { TestClient } from '#service/testing/test-client.ts';
import { stranger } from '../steps/people.ts';
import { openMailedLink } from '../steps/web-browser.ts';
import { scene } from './studio.ts';

/** What people see of the service in their browser on the way in. */
scene('links', async ({ context, page, service, language, take }) => {
  const { email, username, password } = stranger();
  const client = new TestClient(service);
  await client.post('/auth/email/send', { receiver_email: email, username, password, language });
  await take(await openMailedLink(context, service, email), 'address-verified');

  await client.post('/auth/password/reset-request', { email, language, redirect_url: 'reset-password' });
  const resetPage = await openMailedLink(context, service, email);
  await take(resetPage, 'new-password');
  // The old password serves as the new one; only the pages matter here.
  await resetPage.getByRole('textbox').fill(password);
  await resetPage.getByRole('button').click();
  await take(resetPage, 'password-saved');
  // No further mail was requested, so this opens the reset link a second time, after it has done
  // its work.
  await take(await openMailedLink(context, service, email), 'link-used');

  await page.goto(`${service.address}/auth/google/choose?language=${language}`);
  await take(page, 'developer-code');
  await page.getByRole('textbox').fill(DEVELOPER_CODE);
  await page.getByRole('button').click();
  await take(page, 'google');
});
