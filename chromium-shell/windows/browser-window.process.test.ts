import { BrowserWindow } from 'electron';
import { expect, test, vi } from 'vitest';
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

test('a window that hides because the page of another one has gone tells it', async () => {
  const [first, second] = [new BrowserWindow(), new BrowserWindow()];
  first.webContents.once('destroyed', () => second.hide());
  const listener = vi.fn();
  second.on('hide', listener);
  first.destroy();
  await expect.poll(() => listener.mock.calls).toHaveLength(1);
});
