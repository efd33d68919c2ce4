import type { Page } from '@playwright/test';
import {
  LinuxDesktop,
  linuxHelper,
} from '#main/features/computer-use/platform/linux/testing/linux-desktop.ts';
import { hasDesktopPrograms } from '#scripts/lib/test-programs.ts';
import { test as base, expect } from './fixtures.ts';
import { ask } from './steps/ask.ts';
import { openFolder } from './steps/open-folder.ts';
import { openProject } from './steps/open-project.ts';
import { pressUntilGone } from './steps/press-until-gone.ts';
import { textsIn } from './texts.ts';

const t = textsIn('en');

interface Notes {
  /** The text of the open document. */
  text(): Promise<string>;
  status(): Promise<string | undefined>;
}

/** The application runs on a desktop of its own, where the agent can use another application for notes. */
const test = base.extend<{ desktop: LinuxDesktop; notes: Notes; page: Page }>({
  // biome-ignore lint/correctness/noEmptyPattern: Playwright reads the names that a fixture needs from here.
  desktop: async ({}, use) => {
    test.skip(!hasDesktopPrograms(), 'Needs a display with a window manager, and programs to control it.');
    const desktop = await LinuxDesktop.start();
    desktop.installNotes({ id: 'notepad.exe', name: 'Notepad' });
    await use(desktop);
    desktop.stop();
  },
  notes: async ({ desktop }, use) => {
    const { driver } = desktop.connectHelper();
    const elements = async () => {
      const app = (await driver.runningApps()).find(({ id }) => id === 'notepad.exe');
      if (!app) return [];
      return (await driver.elements(app.pid, { max: 300, maxValue: 6000, store: false })).elements;
    };
    await use({
      text: async () => (await elements()).find(({ role }) => role === 'AXTextArea')?.value ?? '',
      status: async () => (await elements()).find(({ title }) => ['준비', '보냄'].includes(title))?.title,
    });
  },
  page: async ({ application, service, folder }, use) =>
    use(await openProject({ application, service, folder }, { 'a.txt': 'Something to read.' })),
  environment: async ({ desktop }, use) => use({ ...desktop.env, TORVAN_HEADLESS: '' }),
  settings: { computerUseHelper: linuxHelper },
});

const cancelButton = (page: Page) => page.getByRole('button', { name: t('chat:cancel'), exact: true });
const allowOnceButton = (page: Page) => page.getByRole('button', { name: t('computerUse:chat.allowOnce') });

/** The first question about another application: computer control is switched off until the user agrees. */
async function askFirst(page: Page, question: string): Promise<void> {
  await ask(page, question);
  await pressUntilGone(page.getByRole('button', { name: t('computerUse:chat.enableAllow') }));
  await pressUntilGone(allowOnceButton(page));
}

/** Everything that is said about the agent's work from now on, also what stands there only for a moment. */
async function followStatus(page: Page): Promise<() => Promise<string[]>> {
  const said = await page.evaluateHandle(() => {
    const texts: string[] = [];
    new MutationObserver(() => {
      const status = document.querySelector('[role="status"][data-mode]');
      if (status?.textContent) texts.push(status.textContent);
    }).observe(document, { subtree: true, childList: true, characterData: true });
    return texts;
  });
  return () => said.jsonValue();
}

/** Typing this takes long enough for the user to interrupt it. */
const longText = Array.from({ length: 200 }, (_, i) => `Line ${i + 1} of the minutes.`).join(' ');

/** Only the piece of 24 characters that was being typed is finished. */
async function expectNoMore(notes: { text(): Promise<string> }, left: string): Promise<void> {
  expect((await notes.text()).length - left.length).toBeLessThan(24);
}

test('the agent writes in another application, and the user can interrupt and stop it', async ({
  page,
  desktop,
  notes,
}) => {
  await askFirst(page, "Write 'Meeting moved to 3 pm' in Notepad");
  await expect.poll(notes.text).toBe('Meeting moved to 3 pm');
  await expect(page.locator('article').last()).toContainText('Meeting moved');
  await expect(cancelButton(page)).toBeHidden();

  await ask(page, `Write '${longText}' in Notepad`);
  await pressUntilGone(allowOnceButton(page));
  await expect.poll(notes.text).toContain('Line 5 of');
  const said = await followStatus(page);
  await desktop.display.click(5, 5);
  await expect.poll(said).toContain(t('computerUse:chat.status.countdown'));
  const interrupted = await notes.text();
  // As long as they move the mouse, the agent waits.
  for (let look = 0; look < 3; look += 1) {
    await desktop.display.nudge();
    await expectNoMore(notes, interrupted);
  }
  await expect.poll(said).toContain(t('computerUse:chat.status.recheck'));
  await expect.poll(async () => (await notes.text()).length).toBeGreaterThan(interrupted.length);

  await desktop.display.press('Escape');
  await expect.poll(said).toContain(t('computerUse:chat.status.stopped'));
  const left = await notes.text();
  await expect(cancelButton(page)).toBeHidden();
  await expect(page.locator('article').last()).toContainText('You stopped the work');
  await expectNoMore(notes, left);
});

test('a press on "Stop" over the desktop counts while the agent types', async ({
  page,
  application,
  notes,
}) => {
  await page.evaluate(() => window.torvan.config.set('computerUse.mode', 'allow_all'));
  await ask(page, `Write '${longText}' in Notepad`);
  await expect.poll(notes.text).toContain('Line 5 of');
  await application.shell.clickOverlayButton(t('computerUse:overlay.stopEsc'));
  await expect(page.locator('article').last()).toContainText('You stopped the work');
  const left = await notes.text();
  await expect(cancelButton(page)).toBeHidden();
  await expectNoMore(notes, left);
  expect(left).not.toContain('Line 200 of');
});

test('the agent stops using the desktop when the page that asked for it is reloaded', async ({
  page,
  application,
  notes,
}) => {
  await page.evaluate(() => window.torvan.config.set('computerUse.mode', 'allow_all'));
  await ask(page, `Write '${longText}' in Notepad`);
  await expect.poll(notes.text).toContain('Line 5 of');
  expect((await application.shell.overlay()).panel).toContain(t('computerUse:overlay.operating'));
  await page.reload();
  await expect.poll(() => application.shell.overlay()).toEqual({ borders: 0, panel: [] });
  const left = await notes.text();
  // The answer ends as well, since its tool call has failed.
  await expect(page.getByText('Done 1')).toBeVisible();
  await page.locator('[data-ui="workspace-sidebar.nav-chat"]').click();
  await page.getByText('Line 1 of the minutes').first().click();
  await expect(page.locator('article')).toBeVisible();
  await expect(cancelButton(page)).toBeHidden();
  await expectNoMore(notes, left);
});

test('the agent clicks a button that sends something only with the consent of the user', async ({
  page,
  application,
  notes,
}) => {
  await askFirst(page, "Press '보내기' in Notepad");
  const allow = page.getByRole('button', { name: t('computerUse:overlay.allow'), exact: true });
  await expect(allow).toBeVisible();
  await expect.poll(async () => (await application.shell.overlay()).panel).toContain('Allow “보내기”?');
  expect(await notes.status()).toBe('준비');
  await pressUntilGone(allow);
  await expect.poll(notes.status).toBe('보냄');
});

test('the agent asks before it clicks in an application that draws its buttons itself', async ({
  page,
  application,
  desktop,
}) => {
  const paint = desktop.installDrawnApp({ name: 'Paint' });
  await askFirst(page, "Press 'Send' in Paint");
  await expect.poll(async () => (await application.shell.overlay()).panel).toContain('Allow “Send”?');
  expect(paint.done()).toEqual([]);
  await application.shell.clickOverlayButton(t('computerUse:overlay.allow'));
  await expect.poll(paint.done).toEqual(['pressed Send']);
});

test('closing the window that asked ends the work, and another window can use the desktop', async ({
  page,
  application,
  folder,
  notes,
}) => {
  await page.evaluate(() => window.torvan.config.set('computerUse.mode', 'ask'));
  await openFolder(application, folder);
  const other = (await application.windows('workspace', 2)).find((one) => one !== page) as Page;
  // Opened later, the folder would bring back the conversation that begins now, as empty as it is then.
  await expect(other.getByRole('treeitem', { name: 'a.txt' })).toBeVisible();
  await ask(page, `Write '${longText}' in Notepad`);
  await expect(allowOnceButton(page)).toBeVisible();
  await other.locator('[data-ui="workspace-sidebar.nav-chat"]').click();
  await other.getByText('Line 1 of the minutes').first().click();
  // Both windows show the question, until one of them answers it.
  await pressUntilGone(allowOnceButton(other));
  await expect(allowOnceButton(page)).toBeHidden();
  await expect.poll(notes.text).toContain('Line 5 of');

  const asking = (await application.shell.windows()).find(({ isFocused }) => !isFocused);
  await application.shell.closeWindow(asking?.id ?? 0);
  await expect.poll(() => application.shell.overlay()).toEqual({ borders: 0, panel: [] });
  const left = await notes.text();
  await expect(other.locator('article').last()).toContainText('was closed or reloaded');
  await expectNoMore(notes, left);

  await expect(cancelButton(other)).toBeHidden();
  await ask(other, "Write 'Meeting moved to 3 pm' in Notepad");
  await pressUntilGone(allowOnceButton(other));
  await expect.poll(notes.text).toContain('Meeting moved to 3 pm');
});

test('quitting ends the work, but leaves the other application open', async ({
  page,
  application,
  notes,
}) => {
  await page.evaluate(() => window.torvan.config.set('computerUse.mode', 'allow_all'));
  await ask(page, `Write '${longText}' in Notepad`);
  await expect.poll(notes.text).toContain('Line 5 of');
  await application.quit();
  const left = await notes.text();
  expect(left).toContain('Line 5 of');
  expect(left).not.toContain('Line 200 of');
});
