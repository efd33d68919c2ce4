import { createHash } from 'node:crypto';
import { existsSync, globSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { gunzipSync } from 'node:zlib';
import type { TestService } from '#service/testing/start-service.ts';
import { TestClient } from '#service/testing/test-client.ts';
import { expect, test } from './fixtures.ts';
import { filesHolding } from './steps/files-holding.ts';
import { sessionTokens } from './steps/session-tokens.ts';
import { enterCredentials } from './steps/sign-in.ts';

test.use({ environment: { DIAGNOSTIC_LOG_POLL_INTERVAL_MS: '100' } });

/** As somebody with no other tool than SQLite reads them. */
function storedEvents(userData: string): string[] {
  return globSync(join(userData, 'diagnostics/db/*.db')).flatMap((file) => {
    using store = new DatabaseSync(file, { readOnly: true });
    const rows = store.prepare('SELECT process, event, message FROM log_events ORDER BY id').all();
    return rows.map(({ process, event, message }) => [process, event, message].filter(Boolean).join(' '));
  });
}

/** Asks for the user's diagnostics, as support does; answers with the folder in which they arrive. */
async function collect(service: TestService): Promise<string> {
  const client = new TestClient(service);
  const uploads = async () => (await client.get('/dev/diagnostics')).body.uploads;
  const earlier = (await uploads()).length;
  await client.post('/dev/diagnostics', { email: service.account.email });
  await expect.poll(async () => (await uploads())[earlier]?.isComplete).toBe(true);
  return (await uploads())[earlier].folder;
}

test('the log tells what happened, gives no secret away and reaches the service that asks for it', async ({
  application,
  service,
}) => {
  const { email, password } = service.account;
  const [mistyped, access, refresh] = ['a mistyped password', 'a.forged.access', 'a.forged.refresh'];

  await application.start();
  const page = await application.window('auth');
  await page.getByRole('button', { name: 'Sign in or sign up' }).click();
  await enterCredentials(page, { email, password: mistyped });
  await expect(page.getByRole('alert')).toBeVisible();
  await enterCredentials(page, { email, password });
  const workspace = await application.window('workspace');
  await expect(workspace.getByText(email)).toBeVisible();
  await workspace.evaluate(() => {
    console.log('a line of the page');
    setTimeout(() => {
      throw new Error('a fault in the page');
    });
  });
  await application.startAgain(
    `torvan://auth/google/success?access_token=${access}&refresh_token=${refresh}`,
  );

  const landmarks = [
    'main app_ready',
    'main authenticated_user_applied',
    'main google_oauth_ignored',
    'renderer browser.global_error a fault in the page',
  ];
  await expect
    .poll(() => {
      const events = storedEvents(application.userData);
      return landmarks.filter((landmark) => !events.includes(landmark));
    })
    .toEqual([]);
  expect(readFileSync(join(application.userData, 'logs/main.log'), 'utf8')).toContain('a line of the page');

  const bundle = await collect(service);
  const manifest = JSON.parse(readFileSync(join(bundle, 'manifest.json'), 'utf8'));
  const compressed = readFileSync(join(bundle, 'logs.jsonl.gz'));
  const events = gunzipSync(compressed).toString();
  const sha256 = createHash('sha256').update(compressed).digest('hex');
  expect(manifest.files).toMatchObject([{ bytes: compressed.length, sha256 }]);
  expect(manifest.eventCount).toBe(events.split('\n').length);
  expect(events).toContain('a fault in the page');

  const tokens = await sessionTokens(workspace);
  expect(tokens).toHaveLength(2);
  // The stand-in serves pages under a secret of the profile.
  const [, pageSecret = ''] = new URL(workspace.url()).pathname.match(/^\/(\w{20,})\//) ?? [];
  const secrets = [password, mistyped, access, refresh, ...tokens, pageSecret].filter(Boolean);
  expect(secrets.filter((secret) => events.includes(secret))).toEqual([]);

  await workspace.evaluate(async () => {
    console.error('the last word');
    // The page has then sent it, and the main process has heard it.
    await new Promise((resolve) => setTimeout(resolve));
    await window.torvan.config.get('language');
  });
  await application.quit();
  // SQLite removes its journal when the application has closed the file.
  expect(existsSync(join(application.userData, 'local.db-wal'))).toBe(false);
  expect(storedEvents(application.userData)).toContain('renderer console_error the last word');
  const ownPlace = pageSecret ? [join(application.userData, 'chromium-shell/page-key')] : [];
  expect(await filesHolding(application.userData, secrets)).toEqual(ownPlace);
});
