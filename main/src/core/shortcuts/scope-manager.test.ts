import type { Input, WebContents } from 'electron';
import { beforeEach, describe, expect, test } from 'vitest';
import { emitCancellable, FakePage, FakeWindow } from '../windows/testing/fake-window.ts';
import { ShortcutScopeManager } from './scope-manager.ts';

const manager = new ShortcutScopeManager('win32');
let window: FakeWindow;
let page: WebContents;

beforeEach(() => {
  window = new FakeWindow();
  page = window.webContents as unknown as WebContents;
  manager.attachWindow(window.asBrowserWindow);
});

/** Answers whether the page and the menu still receive the key. */
function press(code: string, input: Partial<Input> = {}, target = window.webContents): boolean {
  const keyDown = {
    type: 'keyDown',
    code,
    control: true,
    meta: false,
    alt: false,
    shift: false,
    isAutoRepeat: false,
  };
  const isDelivered = emitCancellable(target, 'before-input-event', {}, { ...keyDown, ...input });
  expect(target.ignoresMenuShortcuts).toBe(!isDelivered);
  return isDelivered;
}

test('without a scope all shortcuts go to the menu', () => {
  expect(['Equal', 'Minus', 'Digit0', 'KeyW'].map((code) => press(code))).toEqual([true, true, true, true]);
});

describe('with an active canvas', () => {
  beforeEach(() => manager.setScope(page, 'canvas'));

  test('it receives the zoom keys, independent of the keyboard layout', () => {
    press('Equal', { key: '+', shift: true });
    press('Minus');
    press('Numpad0');
    const commands = window.webContents.sent.map(([, ...args]) => args);
    expect(commands).toEqual([
      ['canvas', 'zoomIn'],
      ['canvas', 'zoomOut'],
      ['canvas', 'resetZoom'],
    ]);
  });

  test.each([
    ['the key alone', { control: false }],
    ['its release', { type: 'keyUp' }],
    ['another chord', { alt: true }],
  ] as const)('%s is not taken', (_name, input) => {
    expect(press('Equal', input)).toBe(true);
  });

  test('other windows keep their shortcuts, and so does this one after the scope has ended', () => {
    const other = new FakeWindow();
    manager.attachWindow(other.asBrowserWindow);
    expect(press('Equal', {}, other.webContents)).toBe(true);
    press('Equal');
    manager.setScope(page, null);
    expect(press('Equal')).toBe(true);
  });

  test('reloading the page resets the scope', () => {
    window.webContents.emit('did-navigate');
    expect(press('Equal')).toBe(true);
  });
});

test('holding the key down closes one panel and not the window after the last one', () => {
  manager.setCloseActivePanelShortcutEnabled(page, true);
  expect(press('KeyW')).toBe(false);
  manager.setCloseActivePanelShortcutEnabled(page, false);
  expect(press('KeyW', { isAutoRepeat: true })).toBe(false);
  expect(window.webContents.sent).toEqual([['app:closeActivePanelShortcut']]);
  expect(press('KeyW')).toBe(true);
  expect(press('KeyW', { isAutoRepeat: true })).toBe(true);
});

test('keys that are pressed in an embedded web page close panels, too', () => {
  const guest = new FakePage();
  window.webContents.emit('did-attach-webview', {}, guest);
  expect(press('KeyW', {}, guest)).toBe(true);
  manager.setCloseActivePanelShortcutEnabled(page, true);
  expect(press('KeyW', {}, guest)).toBe(false);
  expect(window.webContents.sent).toEqual([['app:closeActivePanelShortcut']]);
});
