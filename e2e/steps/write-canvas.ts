import type { Locator, Page } from '@playwright/test';
import { test as base, expect } from '../fixtures.ts';
import { ask } from './ask.ts';
import { openProject } from './open-project.ts';

interface Fixtures {
  /** Has a notice written from a document with these lines; answers its paper. */
  writeCanvas(...lines: string[]): Promise<{ page: Page; canvas: Locator }>;
}

export const test = base.extend<Fixtures>({
  writeCanvas: ({ application, service, folder }, use) =>
    use(async (...lines) => {
      const documents = { 'Launch meeting.txt': lines.join('\n') };
      const page = await openProject({ application, service, folder }, documents);
      await ask(page, 'Write a notice about when the purifier goes on sale');
      const canvas = page.locator('[data-ui="canvas-editor.page"]');
      await expect(canvas.getByText(lines[0] ?? '')).toBeVisible();
      return { page, canvas };
    }),
});
