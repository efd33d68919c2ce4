/*
 * Starts the built application against a test service, signs in through its first window and leads
 * the window that follows to a folder of documents. Everything lives in one temporary folder.
 * Whatever is started puts its own ending on a stack at once, so a failure at any step ends what
 * already runs, and success hands the same stack to the caller.
 */
import { cpSync, mkdirSync, mkdtempSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Browser, Page } from 'playwright-core';
import { build } from '#scripts/building/build.ts';
import { ensureChromium } from '#scripts/lib/chromium.ts';
import { projectRoot } from '#scripts/lib/project.ts';
import type { LaunchOptions } from '#scripts/running/application.ts';
import { startToFirstWindow } from '#scripts/running/first-window.ts';
import { startTestService } from '#service/testing/start-service.ts';

interface OpenWorkspace {
  page: Page;
  browser: Browser;
  /** With all that belongs to it. */
  folder: string;
  /**
   * Stops the application, then the service, and removes the folder last, the reverse of the order
   * in which they were set up. The caller has to call it, since nothing else ends them after
   * success.
   */
  end(): Promise<void>;
}

/**
 * The workspace of the built application, with a service of its own and a folder of documents: samples, unless
 * `fill` writes others.
 */
export async function openWorkspace(
  fill = copySamples('UK office'),
  { env, settings, program }: Partial<Pick<LaunchOptions, 'env' | 'settings' | 'program'>> = {},
): Promise<OpenWorkspace> {
  ensureChromium();
  await build();
  await using started = new AsyncDisposableStack();
  const folder = mkdtempSync(join(tmpdir(), 'torvan-bench-'));
  // Its browser may still write there for a moment.
  started.defer(() => rm(folder, { recursive: true, force: true, maxRetries: 10 }));
  const documents = join(folder, 'documents');
  mkdirSync(documents);
  fill(documents);
  const service = await startTestService();
  started.defer(() => service.stop());
  const application = await startToFirstWindow(
    {
      userData: join(folder, 'application'),
      settings: { apiBaseUrl: service.address, autoUpdateEnabled: false, ...settings },
      env: { TORVAN_HEADLESS: '1', ...env },
      ...(program && { program }),
    },
    AbortSignal.timeout(120_000),
  );
  started.defer(() => application.stop());

  const { browser } = application;
  const [signInPage] = browser.contexts().flatMap((context) => context.pages());
  if (!signInPage) throw new Error('The application shows no window');
  await signInPage.evaluate((account) => window.torvan.auth.login(account), service.account);
  // Others may come and go before it.
  const opened = signInPage.context().waitForEvent('page', (page) =>
    page
      .getByText(service.account.email)
      .waitFor()
      .then(
        () => true,
        () => false,
      ),
  );
  // The wait for the new page must already be in place here, or its event could pass unheard. The
  // promise is dropped, so the call does not wait for it.
  await signInPage.evaluate(() => void window.torvan.auth.onLoginSuccess());
  const page = await opened;
  // Stored before the page loads anew below, so that it is there from the start of that load.
  await page.evaluate(() => localStorage.setItem('onboarded', 'true'));
  const address = `${page.url()}?projectPath=${encodeURIComponent(documents)}`;
  await page.evaluate((there) => location.assign(there), address);
  await page.waitForURL(address);

  // Moving empties the first stack, so leaving the function ends nothing.
  const open = started.move();
  return { page, browser, folder, end: () => open.disposeAsync() };
}

/** A folder of the samples, or all of them. */
export function copySamples(name = ''): (folder: string) => void {
  // Copies what is in the samples straight into the folder, and is done when it returns, as the
  // caller does not wait for a promise.
  return (folder) => cpSync(join(projectRoot, 'service/samples', name), folder, { recursive: true });
}
