import type { ErrorEvent } from '@sentry/core';
import { TestClient } from '#service/testing/test-client.ts';
import { test as base, expect } from './fixtures.ts';
import { signIn } from './steps/sign-in.ts';

/** Of a deployment that collects reports. */
const test = base.extend({
  settings: async ({ service }, use) => {
    const errorReportingEndpoint = `${service.address.replace('://', '://key@')}/1`;
    await use({ errorReportingEnabled: true, errorReportingEndpoint });
  },
});

test('what goes wrong in the application and in its pages is reported without secrets', async ({
  application,
  service,
}) => {
  // A link without its second token is an error of the main process.
  await application.start('torvan://auth/google/success?access_token=s3cret');
  const page = await application.window('auth');
  await expect(page.getByRole('button').first()).toBeVisible();
  await page.evaluate(() => {
    setTimeout(() => {
      throw new Error('Nothing came from https://example.com/?token=s3cret');
    });
  });

  const client = new TestClient(service);
  const receive = async (): Promise<{ content: ErrorEvent }[]> =>
    (await client.get('/dev/error-reports')).body.reports;
  const messages = async () => (await receive()).map(({ content }) => content.exception?.values?.[0]?.value);
  await expect.poll(messages).toContain('[DEEP-LINK] 토큰이 URL에 없음');
  await expect.poll(messages).toContain('Nothing came from https://example.com/?token=[redacted]');
  const text = JSON.stringify(await receive());
  for (const secret of ['s3cret', page.url().replace('auth.html', '')]) expect(text).not.toContain(secret);

  await signIn(application, service.account);
  await application.startAgain('torvan://[');
  const reporters = async () => (await receive()).map(({ content }) => content.user?.email);
  await expect.poll(reporters).toContain(service.account.email);
});
