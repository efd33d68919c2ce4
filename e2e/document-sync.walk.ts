import { createHash } from 'node:crypto';
import { globSync, readFileSync } from 'node:fs';
import { appendFile, cp, rename, rm, utimes, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { projectRoot } from '#scripts/lib/project.ts';
import { TestClient } from '#service/testing/test-client.ts';
import type { FileTreeUpdate } from '#shared/ipc/namespaces/doc-sync.ts';
import type { Application } from './application.ts';
import { expect, test } from './fixtures.ts';
import { ask } from './steps/ask.ts';
import { openProject } from './steps/open-project.ts';
import { signIn } from './steps/sign-in.ts';
import { makeUnreadableFolder } from './steps/unreadable-folder.ts';
import { textsIn } from './texts.ts';

const t = textsIn('en');

declare global {
  interface Window {
    trees: FileTreeUpdate[];
  }
}

/** Opens the folder in place of all windows, and listens along; answers its window and project. */
async function showFolder(application: Application, opener: Page, folder: string) {
  // The window that asks closes before it hears of the outcome.
  await opener.evaluate((path) => window.torvan.project.openWorkspaceWindow(path), folder).catch(() => {});
  await expect.poll(() => application.openWindowTypes()).toEqual(['workspace']);
  const workspace = await application.window('workspace');
  const projectId = await workspace.evaluate(async (path) => {
    window.trees = [];
    window.torvan.docSync.setListener('updateFileTree', (tree) => void window.trees.push(tree));
    const project = await window.torvan.project.getProjectId(path);
    return (project.ok && project.data) || 0;
  }, folder);
  return { workspace, projectId };
}

/** The contents that the service has not read yet. */
async function missingDocuments(workspace: Page, folder: string, projectId: number): Promise<string[]> {
  const answer = await workspace.evaluate((id) => window.torvan.docSync.fetchLatestDocuments(id), projectId);
  const documents = answer.ok ? answer.data : [];
  const ready = documents.filter(({ status }) => status === 'COMPLETED').map(({ md5Hash }) => md5Hash);
  return globSync('**/*.*', { cwd: folder }).filter((file) => {
    const hash = createHash('md5')
      .update(readFileSync(join(folder, file)))
      .digest('hex');
    return !ready.includes(hash);
  });
}

async function answerTo(page: Page, question: string): Promise<string> {
  await ask(page, question);
  const answer = page.locator('article').filter({ hasText: question }).last();
  await expect(answer).toContainText(t('chat:activity.heading.completed'));
  return answer.innerText();
}

test('a shown folder becomes ready, though its user wants to quit and the application is killed', async ({
  application,
  service,
  folder,
}) => {
  await cp(join(projectRoot, 'service/samples'), folder, { recursive: true });
  await application.start();
  const home = await signIn(application, service.account);
  const client = new TestClient(service);
  await client.post('/dev/trouble', { path: '/documents/upload/bulk', delay_ms: 20_000 });
  const { workspace: first } = await showFolder(application, home, folder);
  await expect
    .poll(() => first.evaluate(() => window.trees.map(({ projectPath }) => projectPath)))
    .toEqual([folder]);
  await application.shell.quit();
  await expect(first.getByText(t('common:closeConfirm.title'))).toBeVisible();
  await application.kill('SIGKILL');
  await client.delete('/dev/trouble');

  await appendFile(join(folder, 'UK office', 'Coffee machine guide.txt'), 'Changed while nobody looked.');
  await application.start();
  const launcher = await application.window('project-launcher');
  const { workspace, projectId } = await showFolder(application, launcher, folder);
  // The service reads the words in pictures, too, which takes a busy machine its time.
  const isMissing = () => missingDocuments(workspace, folder, projectId);
  await expect.poll(isMissing, { timeout: 400_000 }).toEqual([]);

  await rm(join(folder, 'UK office'), { recursive: true });
  await workspace.evaluate((id) => window.torvan.docSync.refresh(id), projectId);
  const showsOthersOnly = () =>
    workspace.evaluate(() => {
      const paths = window.trees.at(-1)?.entries.map(({ path }) => path) ?? [];
      return paths.length > 0 && !paths.some((path) => path.startsWith('UK office'));
    });
  await expect.poll(showsOthersOnly).toBe(true);
});

test('a changed price is answered anew beside what cannot be read, and files of other kinds are shown', async ({
  application,
  service,
  folder,
}) => {
  await using _unreadable = await makeUnreadableFolder(folder, 'Archive');
  const prices = join(folder, 'Prices.txt');
  await writeFile(prices, 'The garden bench costs 140 pounds.');
  await writeFile(join(folder, 'Bench.mp4'), 'a film');
  await application.start();
  const page = await signIn(application, service.account);
  await page.goto(`${page.url()}?projectPath=${encodeURIComponent(folder)}`);
  const status = page.locator('[data-ui="document-processing.summary"]');
  await expect(status).toContainText('Done 1');
  const film = page.getByRole('treeitem', { name: 'Bench.mp4' });
  await expect(film).toHaveAttribute('aria-description', t('fileStatus:UnsupportedExtension'));
  await status.click();
  await expect(page.getByText(t('common:processingStatus.groupInvalid'))).toBeVisible();

  expect(await answerTo(page, 'How much is the garden bench?')).toContain('140 pounds');
  await writeFile(prices, 'The garden bench costs 195 pounds.');
  // Until the new price has been read there is none.
  let count = 0;
  const askAgain = () => answerTo(page, `How much is the garden bench now (${++count})?`);
  await expect.poll(askAgain, { intervals: [1000] }).toContain('195 pounds');
  expect(await askAgain()).not.toContain('140 pounds');
});

test('after a start no answer quotes what was deleted or replaced meanwhile, though one file is never at rest', async ({
  application,
  service,
  folder,
}) => {
  /** As an archive does that is unpacked again: size and time say nothing. */
  const unpack = async (price: number) => {
    const unpacked = join(application.userData, 'unpacked');
    await writeFile(unpacked, `The garden bench costs ${price} pounds.`);
    await utimes(unpacked, 1_700_000_000, 1_700_000_000);
    await rename(unpacked, join(folder, 'Prices.txt'));
  };
  const trees = 'The old oak beside the pond is 300 years old.';
  const first = await openProject({ application, service, folder }, { 'Trees.txt': trees });
  await unpack(140);
  await expect(first.getByText('Done 2')).toBeVisible();
  expect(await answerTo(first, 'How old is the oak?')).toContain('300 years');
  await application.quit();

  await rm(join(folder, 'Trees.txt'));
  await unpack(195);
  const journal = join(folder, 'Journal.txt');
  await writeFile(journal, 'Watered the beds.\n'.repeat(1_000_000));
  using cleanup = new DisposableStack();
  const writing = setInterval(() => void appendFile(journal, 'Watered them again.\n'), 2);
  cleanup.defer(() => clearInterval(writing));
  await application.start(`--open-project=${folder}`);
  const page = await application.window('workspace');
  let count = 0;
  const askAboutOak = () => answerTo(page, `How old is the oak now (${++count})?`);
  await expect.poll(askAboutOak, { intervals: [1000] }).not.toContain('300 years');
  const askAboutBench = () => answerTo(page, `How much is the garden bench (${++count})?`);
  await expect.poll(askAboutBench, { intervals: [1000] }).toContain('195 pounds');
  await unpack(230);
  await expect.poll(askAboutBench, { intervals: [1000] }).toContain('230 pounds');
});
