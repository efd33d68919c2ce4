import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { copyFile, mkdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Browser, Locator, Page } from '@playwright/test';
import { Display } from '#chromium-shell/testing/display.ts';
import { projectRoot } from '#scripts/lib/project.ts';
import { hasDisplayPrograms } from '#scripts/lib/test-programs.ts';
import { attachTo, OPEN_TO_ATTACH, windowTypeOf } from '#scripts/running/attach.ts';
import { expect, test } from './fixtures.ts';
import { questionField } from './steps/ask.ts';
import { textsIn } from './texts.ts';

const t = textsIn('en');
const DOCUMENT = 'Server room runbook.md';

/**
 * The application as started by `npm start`, used with simulated keyboard and mouse input. DevTools is only used to
 * read the pages.
 */
class Newcomer {
  readonly #display: Display;
  readonly #data: string;
  readonly #start: ChildProcess;
  #browser: Browser | undefined;
  printed = '';

  constructor(display: Display, data: string) {
    this.#display = display;
    this.#data = data;
    this.#start = spawn('npm', ['start', '--', OPEN_TO_ATTACH, '--lang=en-US'], {
      cwd: projectRoot,
      env: { ...process.env, DISPLAY: display.name, TORVAN_DATA: data, TORVAN_HEADLESS: '' },
      stdio: ['ignore', 'pipe', 'pipe'],
      // A process group of its own, which can be killed as a whole if the walk fails.
      detached: true,
    });
    for (const stream of [this.#start.stdout, this.#start.stderr]) {
      stream?.setEncoding('utf8').on('data', (text: string) => {
        this.printed += text;
      });
    }
  }

  async window(type: string): Promise<Page> {
    this.#browser ??= await attachTo(join(this.#data, 'application'), AbortSignal.timeout(300_000));
    const pages = () => this.#browser?.contexts().flatMap((context) => context.pages()) ?? [];
    const find = () => pages().find((page) => windowTypeOf(page) === type);
    await expect.poll(find, { message: `window of type ${type}` }).toBeDefined();
    return find() as Page;
  }

  /** Waits until the element can be clicked. */
  async click(target: Locator): Promise<void> {
    await target.click({ trial: true });
    const box = await target.boundingBox();
    const window = await target.evaluate(() => ({ x: screenX, y: screenY + outerHeight - innerHeight }));
    if (!box) throw new Error('Nothing to click on');
    await this.#display.click(window.x + box.x + box.width / 2, window.y + box.y + box.height / 2);
  }

  async hasEnded(): Promise<number | null> {
    if (this.#start.exitCode === null) await once(this.#start, 'exit');
    return this.#start.exitCode;
  }

  async stop(): Promise<void> {
    await this.#browser?.close();
    if (this.#start.exitCode !== null) return;
    process.kill(-(this.#start.pid as number), 'SIGTERM');
    await this.hasEnded();
  }
}

test('with a real keyboard and mouse "npm start" leads to the passage that answers a first question', async ({
  folder,
}, testInfo) => {
  test.skip(!hasDisplayPrograms(), 'It takes Xvfb, openbox and xdotool.');
  const documents = join(folder, 'documents');
  await mkdir(documents);
  await copyFile(join(projectRoot, 'service/samples/UK office', DOCUMENT), join(documents, DOCUMENT));
  const display = await Display.start();
  const newcomer = new Newcomer(display, join(folder, 'data'));
  try {
    const welcome = await newcomer.window('auth');
    await newcomer.click(welcome.getByRole('button', { name: t('auth:loginOrSignup') }));
    await expect(welcome.getByRole('textbox', { name: t('auth:email') })).toBeFocused();
    const [, email = '', password = ''] = /sign in as (\S+) with password (\S+)/.exec(newcomer.printed) ?? [];
    await display.type(email);
    await display.press('Tab');
    await display.type(password);
    await display.press('Return');

    const launcher = await newcomer.window('project-launcher');
    await newcomer.click(launcher.getByRole('button', { name: t('project:projectSelect.newProject') }));
    const workspace = await newcomer.window('workspace');
    await newcomer.click(
      workspace.getByRole('button', { name: t('content:mainContent.selectFolderFromComputer') }),
    );
    await display.untilActive(t('menu:selectFolderForCurrentWindow'));
    await display.type(documents);
    await display.press('Return', 'Return');

    const guide = workspace.getByRole('dialog');
    for (const button of ['next', 'next', 'close'] as const)
      await newcomer.click(guide.getByText(t(`common:${button}`), { exact: true }));
    await expect(workspace.getByText('Done 1')).toBeVisible();
    await newcomer.click(questionField(workspace));
    await display.type('How long do we keep database backups?');
    await display.press('Return');
    await newcomer.click(workspace.locator('article').getByRole('link').first());
    const marked = workspace.locator('main mark[data-passage]').filter({ hasText: 'kept for 35 days' });
    await expect(marked).toBeInViewport({ ratio: 1 });

    const runbook = join(documents, DOCUMENT);
    await writeFile(runbook, (await readFile(runbook, 'utf8')).replace('35 days', '14 days'));
    await expect(workspace.getByText('kept for 14 days')).toBeVisible();
    const evidence = workspace.locator('[data-ui="viewer.evidence"]');
    await expect(async () => {
      await newcomer.click(workspace.locator('article').getByRole('link').first());
      await expect(evidence.locator('mark')).toContainText('kept for 35 days', { timeout: 2000 });
    }).toPass();
    await newcomer.click(evidence.getByRole('button', { name: t('chat:blockEvidence.openSource') }));
    await expect(workspace.getByText('kept for 14 days')).toBeVisible();

    await display.press('ctrl+q');
    expect(await newcomer.hasEnded()).toBe(0);
  } finally {
    await testInfo.attach('printed', { body: newcomer.printed });
    await newcomer.stop();
    display.stop();
  }
});
