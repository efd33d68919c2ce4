import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build } from 'vite';
import { projectRoot } from '#scripts/lib/project.ts';
import { expect, inEveryLanguage, studio } from './studio.ts';

const ADDRESS = 'https://components.test';

/** The pages as developers build them; only there the shared components have one of their own. */
const withDevelopmentPages = studio.extend<object, { developmentPages: string }>({
  developmentPages: [
    // biome-ignore lint/correctness/noEmptyPattern: Playwright reads the names that a fixture needs from here.
    async ({}, use) => {
      const outDir = await mkdtemp(join(tmpdir(), 'torvan-pages-'));
      const configFile = join(projectRoot, 'renderer/vite.config.ts');
      await build({
        configFile,
        mode: 'development',
        logLevel: 'warn',
        build: { outDir, emptyOutDir: true },
      });
      await use(outDir);
      await rm(outDir, { recursive: true });
    },
    { scope: 'worker' },
  ],
});
const scene = inEveryLanguage(withDevelopmentPages);

scene('the shared components', async ({ page, developmentPages, language, take }) => {
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
  await page.route(`${ADDRESS}/**`, (route, request) =>
    route.fulfill({ path: join(developmentPages, new URL(request.url()).pathname) }),
  );
  // High enough for all of them: notes go when their page scrolls.
  await page.setViewportSize({ width: 1000, height: 2000 });
  await page.goto(`${ADDRESS}/components.html?language=${language}`);
  await expect(page.getByRole('heading').first()).toBeVisible();
  await take(page, 'all');

  for (const name of ['note', 'card']) {
    const button = page.getByRole('button', { name, exact: true });
    await button.focus();
    await expect(button).toHaveAttribute('aria-describedby');
    await take(page, `tooltip-${name}`);
  }
  await press('panel');
  await take(page, 'popover');
  await page.keyboard.press('Escape');

  await press('confirm');
  await take(page, 'dialog-confirm');
  await page.emulateMedia({ forcedColors: 'active' });
  await take(page, 'system-colours');
  await page.emulateMedia({ forcedColors: null });
  await page.keyboard.press('Escape');
  await press('form');
  await take(page, 'dialog-form');
  await page.keyboard.press('Escape');

  for (const name of ['success', 'error', 'loading']) await press(name);
  await take(page, 'toasts');
});
