import { spawn } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, onTestFinished, test } from 'vitest';
import { XDisplay } from '#chromium-shell/browser/x-display.ts';
import { hasDesktopPrograms } from '#scripts/lib/test-programs.ts';
import type { ComputerDriver, HelperElement } from '../../driver/computer-driver.ts';
import { checkHelper } from '../testing/check-helper.ts';
import { until } from '../testing/edited-document.ts';
import { LinuxDesktop, notesApp } from './testing/linux-desktop.ts';
import { Notes } from './testing/notes.ts';

describe.skipIf(!hasDesktopPrograms())('on a Linux desktop', () => {
  let desktop: LinuxDesktop;
  let driver: ComputerDriver;
  const opened: Notes[] = [];

  beforeAll(async () => {
    desktop = await LinuxDesktop.start();
  });
  afterAll(() => desktop.stop());
  beforeEach(() => {
    driver = desktop.connectHelper().driver;
  });
  afterEach(async () => {
    for (const notes of opened.splice(0)) notes.close();
    await driver.close();
  });

  async function open({ id = 'notes.exe', document = '' } = {}): Promise<Notes> {
    desktop.installNotes({ id, document });
    const notes = await Notes.open(driver, id);
    opened.push(notes);
    return notes;
  }

  test('the helper passes the checks that apply to all platforms', async () => {
    const results = await checkHelper(desktop.installNotes(), desktop.connectHelper());
    expect(results.filter(({ outcome }) => outcome !== 'ok')).toEqual([]);
  });

  test('a dialog that a press has opened gets the focus and reports its default button', async () => {
    const notes = await open();
    await notes.type('나중에 지울 글');
    for (const [key, text] of [
      ['escape', '나중에 지울 글'],
      ['return', ''],
    ] as const) {
      await notes.press('삭제');
      await expect.poll(() => notes.focus()).toMatchObject({ defaultButtons: ['삭제'], role: 'AXButton' });
      await notes.key(key);
      await expect.poll(() => notes.focus()).toMatchObject({ defaultButtons: [] });
      expect(await notes.text()).toBe(text);
    }
  });

  test('the path of the document and the file name field of a dialog are recognised', async () => {
    const document = join(desktop.folder, '회의 #3.txt');
    const notes = await open({ document });
    expect(await notes.focus()).toMatchObject({ document, editable: true });
    await notes.type('3시로 옮김');
    await notes.press('저장');
    await expect.poll(() => readFileSync(document, 'utf8')).toBe('3시로 옮김');

    const copy = join(desktop.folder, '새 메모.txt');
    await notes.key('n', 'ctrl');
    await notes.type('새 메모');
    await notes.press('저장');
    await expect.poll(() => notes.focus()).toMatchObject({ fileNameField: true });
    await notes.type(copy);
    // The dialog ignores the key while it reads the folder.
    const acceptName = async () => {
      const focus = await notes.focus();
      if (focus.fileNameField) await notes.key('return');
      return focus;
    };
    await expect.poll(acceptName).toMatchObject({ document: copy });
    expect(readFileSync(copy, 'utf8')).toBe('새 메모');
  });

  test('a password is never read, and its field disappears after signing in', async () => {
    const notes = await open();
    const isSecret = ({ subrole }: HelperElement) => subrole === 'AXSecureTextField';
    const secretField = async () => (await notes.elements()).find(isSecret);
    await notes.press('계정');
    await expect.poll(secretField).toBeDefined();
    const [left = 0, top = 0] = (await secretField())?.box ?? [];
    await desktop.display.click(left + 20, top + 10);
    await expect.poll(() => notes.focus()).toMatchObject({ secure: true });
    await desktop.display.type('hunter2');
    expect(JSON.stringify([await notes.elements(), await notes.focus()])).not.toContain('hunter2');
    await desktop.display.press('Return');
    await expect.poll(() => notes.element('로그인함')).toBeDefined();
    expect(await secretField()).toBeUndefined();
  });

  test('input of the user is detected, even while the helper is typing', async () => {
    const notes = await open();
    await notes.type('글'.repeat(50));
    const untouched = await driver.idle();
    expect(Math.min(...Object.values(untouched))).toBeGreaterThan(1000);
    await Promise.all([notes.type('글'.repeat(50)), desktop.display.press('Shift_L')]);
    await expect.poll(async () => (await driver.idle()).key).toBeLessThan(1000);
    expect((await driver.idle()).press).toBeGreaterThan(1000);
    await desktop.display.click(5, 5);
    await desktop.display.nudge();
    await expect.poll(async () => Math.max(...Object.values(await driver.idle()))).toBeLessThan(1000);
  });

  test('a covered window can be captured and raised', async () => {
    const below = await open();
    const above = await open({ id: 'chrome.exe' });
    const front = async () => (await driver.windows())[0]?.owner;
    expect(await front()).toBe('chrome.exe');
    const size = { width: 1440, height: 900 };
    const { ocr } = await driver.capture({ displayId: 1, include: ['notes.exe'], ...size, ocr: true });
    expect(ocr?.map(({ text }) => text)).toContain('저장');
    expect(await driver.raise(below.pid, 0)).toBe(true);
    expect(await front()).toBe('notes.exe');
    expect((await driver.frontApp())?.pid).toBe(above.pid);
    expect(await driver.activate(below.pid)).toBe(true);
    expect(await driver.previousFrontPid()).toBe(above.pid);
  });

  test('applications stay open when the helper ends, and the next helper releases pressed keys', async () => {
    const notes = await open();
    await desktop.display.hold('Control_L');
    await driver.close();
    await notes.type('n');
    expect(await notes.text()).toBe('n');
  });

  async function connectToDisplay(): Promise<XDisplay> {
    const connection = (await XDisplay.connect(desktop.display.name)) as XDisplay;
    onTestFinished(() => connection.close());
    return connection;
  }

  test('an item of a menu is found at its place, and can only be pressed while the menu is open', async () => {
    const notes = await open();
    await notes.press('파일');
    const { i, box } = await until(() => notes.element('닫기'), 'an open menu');
    const { chain } = await driver.elementAt(box[0] + 5, box[1] + 5);
    expect(chain[0]).toMatchObject({ role: 'AXMenuItem', title: '닫기' });
    await notes.key('escape');
    await expect(driver.press(i, notes.pid)).rejects.toMatchObject({ code: 'stale_element' });
  });

  test('a dialog of another process names the application that it belongs to', async () => {
    const dialog = await open();
    const app = await open({ id: 'word.exe' });
    const [above, below] = (await driver.windows()).map(({ id }) => id);
    const display = await connectToDisplay();
    await display.write(Number(below), 'WM_TRANSIENT_FOR', 'WINDOW', [Number(above)]);
    const owners = (await driver.runningApps()).map(({ pid, ownerPid }) => [pid, ownerPid]);
    expect(owners).toEqual([
      [app.pid, undefined],
      [dialog.pid, app.pid],
    ]);
  });

  test('input that closes the window in front does not fail', async () => {
    const manager = await connectToDisplay();
    const closedWindow = 1;
    await manager.write(manager.root, '_NET_ACTIVE_WINDOW', 'WINDOW', [closedWindow]);
    expect(await driver.key('escape', [], 0)).toBe(true);
  });

  test("windows of Torvan's child processes count as its own", async () => {
    const own = spawn(notesApp, ['browser'], { env: desktop.env, stdio: 'ignore' });
    try {
      await expect.poll(() => driver.frontApp()).toMatchObject({ pid: process.pid, id: 'torvan.exe' });
    } finally {
      own.kill();
    }
  });

  test('a hanging application does not prevent using another one', async () => {
    const hanging = await open();
    const other = await open({ id: 'other.exe' });
    process.kill(hanging.pid, 'SIGSTOP');
    await other.type('글');
    expect(await other.text()).toBe('글');
  });
});
