import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import type { ServiceProcess } from '#service/testing/start-service-process.ts';
import type { Application } from '../application.ts';
import { expect } from '../fixtures.ts';
import { signIn } from './sign-in.ts';

interface Fixtures {
  application: Application;
  service: ServiceProcess;
  folder: string;
}

/** Starts the application with these documents in the open folder, and waits until all of them can be asked about. */
export async function openProject(
  { application, service, folder }: Fixtures,
  documents: Record<string, string>,
  switches: readonly string[] = [],
): Promise<Page> {
  for (const [name, text] of Object.entries(documents)) await writeFile(join(folder, name), text);
  await application.start(...switches);
  const page = await signIn(application, service.account);
  await page.goto(`${page.url()}?projectPath=${encodeURIComponent(folder)}`);
  const { length } = Object.keys(documents);
  await expect(page.getByText(`Done ${length}`)).toBeVisible();
  return page;
}
