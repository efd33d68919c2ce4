import { deepEqual, equal, ok } from 'node:assert/strict';
import { HelperError } from '../../driver/computer-driver.ts';
import { type EditedDocument, until } from './edited-document.ts';

export interface Check {
  command: string;
  expected: string;
  run(document: EditedDocument): Promise<unknown>;
}

const TEXT = 'Meeting room 3, 오후 3시! 😀';
const LINES = 200;
const PART = { max: 1, maxValue: 1, store: false };
const CLICK = { button: 'left', count: 1, mods: [] } as const;

/** If one of these fails, the other checks are skipped, so that they don't change a document of the user. */
export const preparations: readonly Check[] = [
  {
    command: 'trusted',
    expected: 'the system lets it read and see other applications',
    run: async ({ driver }) => deepEqual(await driver.permissions(), { accessibility: true, screen: true }),
  },
  {
    command: 'launch',
    expected: 'opens the editor, and answers its process',
    async run(document) {
      document.pid = await document.driver.launch(document.app.id);
      ok(document.pid > 0, 'no process');
    },
  },
  {
    command: 'activate',
    expected: 'brings it to the front',
    async run({ driver, pid, app }) {
      await until(() => driver.activate(pid), 'the editor in front');
      const front = await driver.frontApp();
      deepEqual([front?.pid, front?.id.toLowerCase()], [pid, app.id.toLowerCase()]);
    },
  },
  {
    command: 'key',
    expected: 'opens a new document, which is empty and has the focus',
    async run(document) {
      await document.press('n', document.app.mod);
      const isEmpty = async () => {
        const { editable, valueLength } = await document.driver.focus(document.pid);
        return editable && valueLength === 0;
      };
      await until(isEmpty, 'an empty document');
      await document.findWindow();
    },
  },
];

export const checks: readonly Check[] = [
  {
    command: 'type',
    expected: 'enters text in two languages, and characters that no key has',
    async run(document) {
      await document.driver.type(TEXT, document.pid);
      await document.waitForText(TEXT);
    },
  },
  {
    command: 'type, key',
    expected: 'refuse while another application is in front',
    async run(document) {
      await rejects('not_front', document.driver.type('x', process.pid));
      await rejects('not_front', document.driver.key('x', [], process.pid));
      equal((await document.field()).value, TEXT);
    },
  },
  {
    command: 'focus',
    expected: 'tells of the focused field, and counts in units of UTF-16',
    async run({ driver, pid }) {
      const { role, editable, secure, valueLength } = await driver.focus(pid);
      deepEqual([role, editable, secure, valueLength], ['AXTextArea', true, undefined, TEXT.length]);
    },
  },
  {
    command: 'read_text',
    expected: 'reads a part',
    async run(document) {
      const part = await document.driver.readText((await document.field()).i, 8, 4);
      deepEqual(part, { text: TEXT.slice(8, 12), start: 8, valueLength: TEXT.length });
    },
  },
  {
    command: 'ax',
    expected: 'says when there are more elements than asked for, and keeps the stored ones',
    async run(document) {
      const { i } = await document.field();
      const { elements, cut } = await document.driver.elements(document.pid, PART);
      deepEqual([elements.length, cut], [1, true]);
      equal((await document.driver.readText(i, 0, 1)).text, TEXT[0]);
    },
  },
  {
    command: 'ax',
    expected: 'says when a process has no window',
    run: ({ driver }) => rejects('no_window', driver.elements(process.pid, PART)),
  },
  {
    command: 'press',
    expected: 'opens the first menu, which is told from what it contains',
    async run(document) {
      const { driver, pid } = document;
      const menuItems = async () => {
        const { elements } = await driver.elements(pid, { max: 300, maxValue: 1, store: true });
        return elements.filter(({ menuIndex }) => menuIndex === 1);
      };
      const closed = await menuItems();
      ok(closed[0]?.opensMenu, 'no element with menu_index 1 and opens_menu');
      equal(await driver.press(closed[0].i, pid), true);
      await until(async () => (await menuItems()).length > closed.length, 'an open menu');
      ok(
        (await menuItems()).some(({ opensMenu }) => !opensMenu),
        'all its items have opens_menu',
      );
      await document.press('escape');
      await until(async () => (await menuItems()).length === closed.length, 'a closed menu');
    },
  },
  {
    command: 'press',
    expected: 'says when an element is not there',
    run: ({ driver, pid }) => rejects('stale_element', driver.press(99_999, pid)),
  },
  {
    command: 'key',
    expected: 'answers false for keys that it does not know',
    run: async ({ driver, pid }) => equal(await driver.key('nosuchkey', [], pid), false),
  },
  {
    command: 'apps',
    expected: 'lists the editor',
    run: async ({ driver, pid }) => ok((await driver.runningApps()).some((app) => app.pid === pid)),
  },
  {
    command: 'installed, icon',
    expected: 'list the editor, and show its icon',
    async run({ driver, app }) {
      const found = (await driver.installedApps()).find(
        ({ id }) => id.toLowerCase() === app.id.toLowerCase(),
      );
      ok(found, `${app.id} is not listed`);
      ok(await driver.appIcon(found.path, 64), `no icon for ${found.path}`);
    },
  },
  {
    command: 'window_at',
    expected: 'finds the topmost window, and looks through excluded ones',
    async run(document) {
      const { driver, window } = document;
      const [x, y] = await document.centre();
      equal((await driver.windowAt(x, y, []))?.id, window.id);
      ok((await driver.windowAt(x, y, [window.id]))?.id !== window.id, 'found the excluded window');
    },
  },
  {
    command: 'ax_at',
    expected: 'finds the element at a point, and those around it',
    async run(document) {
      const { pid, chain } = await document.driver.elementAt(...(await document.centre()));
      equal(pid, document.pid);
      const isField = ({ role }: { role: string }) => role === 'AXTextArea';
      ok(chain.some(isField), JSON.stringify(chain));
    },
  },
  {
    command: 'click, cursor',
    expected: 'move the pointer, and say where it is',
    async run(document) {
      const [x, y] = await document.centre();
      await document.driver.click(x, y, { ...CLICK, front: document.pid });
      const cursor = await document.driver.cursor();
      ok(Math.hypot(cursor.x - x, cursor.y - y) < 2, `at ${cursor.x}, ${cursor.y} in place of ${x}, ${y}`);
    },
  },
  {
    command: 'click, scroll',
    expected: 'refuse while another application is in front',
    async run({ driver }) {
      await rejects('not_front', driver.click(1, 1, { ...CLICK, front: process.pid }));
      await rejects('not_front', driver.scroll(1, 1, 1, 0, process.pid));
    },
  },
  {
    command: 'drag',
    expected: 'marks text, which the next key replaces',
    async run(document) {
      const [left, top, width] = (await document.field()).box;
      await document.driver.drag([left + width - 30, top + 12], [left + 1, top + 12]);
      await document.press('x');
      await document.waitForText('x');
    },
  },
  {
    command: 'scroll',
    expected: 'goes up by positive steps; of a long text the part on the screen is listed',
    async run(document) {
      await document.replaceText('\n'.repeat(LINES));
      const start = async () => (await document.field(10)).valueStart ?? 0;
      const isAtEnd = async () => (await start()) > LINES / 2;
      await until(isAtEnd, 'the end of the text on the screen');
      const isAbove = async () => {
        await document.driver.scroll(...(await document.centre()), 10, 0, document.pid);
        return (await start()) < LINES / 2;
      };
      await until(isAbove, 'the beginning of the text on the screen');
    },
  },
  {
    command: 'capture',
    expected: 'shows chosen applications alone, and reads their text',
    async run(document) {
      await document.replaceText(TEXT);
      const showsText = async (...include: string[]) => {
        const { png, width, height, ocr } = await document.picture(include);
        deepEqual([width, height, png.readUInt32BE(16), png.readUInt32BE(20)], [1200, 800, 1200, 800]);
        return ocr?.some(({ text }) => /meeting/i.test(text));
      };
      // The editor may not have drawn the text yet.
      await until(() => showsText(document.app.id), 'the word "Meeting" to be read');
      ok(!(await showsText()), 'the editor shows although it was left out');
    },
  },
  {
    command: 'idle',
    expected: 'answers at once while another command is at work, and leaves out the input of the helper',
    async run({ driver, app, startedAt }) {
      const order: string[] = [];
      const [, , idle] = await Promise.all([
        driver.capture({ displayId: 0, include: [app.id], width: 1200, height: 800, ocr: true }),
        driver.cursor().finally(() => order.push('cursor')), // has to wait for the picture
        driver.idle().finally(() => order.push('idle')),
      ]);
      deepEqual(order, ['idle', 'cursor']);
      const seconds = (performance.now() - startedAt) / 1000;
      ok(Math.min(idle.key, idle.press, idle.move) > seconds - 1, `saw input: ${JSON.stringify(idle)}`);
    },
  },
  {
    command: 'move',
    expected: 'moves the window',
    async run(document) {
      const [x, y] = document.window.box;
      equal(await document.driver.moveWindow(document.pid, 0, x + 20, y + 10), true);
      deepEqual((await document.findWindow()).box.slice(0, 2), [x + 20, y + 10]);
    },
  },
  {
    command: 'raise',
    expected: 'raises a window, and answers false where there is none',
    run: async ({ driver, pid }) =>
      deepEqual([await driver.raise(pid, 0), await driver.raise(pid, 99)], [true, false]),
  },
  {
    command: 'previous_front',
    expected: 'answers another process than the one in front',
    run: async ({ driver, pid }) => ok((await driver.previousFrontPid()) !== pid),
  },
  {
    command: '(unknown)',
    expected: 'says so',
    run: ({ bridge }) => rejects('unknown_command', bridge.call('no_such_command')),
  },
  {
    command: 'key',
    expected: 'empties the document and closes its window',
    async run(document) {
      const { driver, app, window, pid } = document;
      await document.replaceText('');
      await document.waitForText('');
      await document.press(app.close.key, ...app.close.mods);
      const isClosed = async () => !(await driver.windows()).some(({ id }) => id === window.id);
      // Some editors ask whether to save, although the document is empty.
      const isAsked = async () => (await driver.focus(pid)).defaultButtons.length > 0;
      await until(async () => (await isClosed()) || isAsked(), 'a closed window');
    },
  },
];

async function rejects(code: string, call: Promise<unknown>): Promise<void> {
  const outcome = await call.then(
    (answer) => `answered ${JSON.stringify(answer)}`,
    (error) => (error instanceof HelperError ? error.code : String(error)),
  );
  equal(outcome, code);
}
