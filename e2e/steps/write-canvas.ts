import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Locator, Page } from '@playwright/test';
import type { ServiceProcess } from '#service/testing/start-service-process.ts';
import type { Application } from '../application.ts';
import { expect } from '../fixtures.ts';
import { signIn } from './sign-in.ts';

interface Walk {
  application: Application;
  service: ServiceProcess;
  folder: string;
}

/** Has a notice written from a document with these lines; answers its paper. */
export async function writeCanvas(
  { application, service, folder }: Walk,
  ...lines: string[]
): Promise<{ page: Page; canvas: Locator }> {
  await writeFile(join(folder, 'Launch meeting.txt'), lines.join('\n'));
  await application.start();
  const page = await signIn(application, service.account);
  await page.goto(`${page.url()}?projectPath=${encodeURIComponent(folder)}`);
  await expect(page.getByText('Done 1')).toBeVisible();
  const field = page.locator('[contenteditable]:visible').last();
  await field.fill('Write a notice about when the purifier goes on sale');
  await field.press('Enter');
  const canvas = page.locator('[data-ui="canvas-editor.page"]');
  await expect(canvas.getByText(lines[0] ?? '')).toBeVisible();
  return { page, canvas };
}
