import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { extname, join } from 'node:path';
import type { Page } from '@playwright/test';
import { PAGE_ORIGIN } from '#main/core/protocol/app-url.ts';
import { pageSecurityPolicy } from '#main/core/protocol/security-policy.ts';
import { developmentPagesFolder } from '#scripts/lib/project.ts';
import { productionSettings } from '#shared/settings/build-settings.ts';

const ORIGIN = 'https://components.test';

const mediaTypes: Record<string, string> = {
  '.css': 'text/css',
  '.html': 'text/html',
  '.js': 'text/javascript',
  '.mjs': 'text/javascript',
  '.svg': 'image/svg+xml',
};

/**
 * The pages as developers build them, with one that shows the shared components and the viewers by themselves. They
 * are served without the application, and held to the same security policy.
 */
export const developmentPages = {
  /** Shows the components. Further sample documents may come along, by their names. */
  async open(
    page: Page,
    query: Record<string, string> | [string, string][],
    samples: Record<string, string | Buffer> = {},
  ): Promise<void> {
    await page.route(`${ORIGIN}/**`, async (route, request) => {
      const url = new URL(request.url());
      // What the application fetches for its pages comes from the samples here.
      const { pathname } = url.pathname === '/proxy' ? new URL(url.searchParams.get('url') ?? '') : url;
      const path = decodeURIComponent(pathname);
      const sample = samples[path.replace('/samples/', '')];
      const file = join(developmentPagesFolder, path);
      if (sample === undefined && !existsSync(file)) return route.fulfill({ status: 404 });
      await route.fulfill({
        headers: {
          'content-type': mediaTypes[extname(path)] ?? 'application/octet-stream',
          ...(path.endsWith('.html') &&
            !path.startsWith('/samples/') && { 'content-security-policy': policy }),
        },
        body: sample ?? (await readFile(file)),
      });
    });
    await page.goto(`${ORIGIN}/gallery.html?${new URLSearchParams(query)}`);
  },
};

const policy = pageSecurityPolicy(productionSettings).replaceAll(PAGE_ORIGIN, ORIGIN);
