import { BrowserWindow } from 'electron';
import { expect, test } from 'vitest';
import { withBrowser } from '../testing/with-browser.ts';

withBrowser();

test('a hidden window takes the focus only once it is shown', () => {
  const [first, hidden] = [new BrowserWindow(), new BrowserWindow({ show: false })];
  hidden.focus();
  expect(BrowserWindow.getFocusedWindow()).toBe(first);
  hidden.maximize();
  expect([hidden.isVisible(), hidden.isFocused()]).toEqual([true, false]);
  hidden.show();
  expect(BrowserWindow.getFocusedWindow()).toBe(hidden);
});

test('only a hidden window tells that it can be shown', async () => {
  const ready: boolean[] = [];
  for (const show of [true, false]) {
    const window = new BrowserWindow({ show });
    window.on('ready-to-show', () => ready.push(show));
    await window.loadURL('data:text/html,a');
  }
  expect(ready).toEqual([false]);
});

test('of a window that has closed its number is left', () => {
  const window = new BrowserWindow();
  const { id, webContents } = window;
  window.destroy();
  expect(window.id).toBe(id);
  for (const call of [() => window.webContents, () => BrowserWindow.fromWebContents(webContents)])
    expect(call).toThrow('Object has been destroyed');
});
