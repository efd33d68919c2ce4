import { BrowserWindow, type WebContents } from 'electron';
import i18next from 'i18next';
import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import { withBrowser } from '#chromium-shell/testing/with-browser.ts';
import { i18nOptions } from '#shared/i18n/options.ts';
import { ComputerUseOverlay } from './computer-use-overlay.ts';

withBrowser();

const texts = i18next.createInstance();
const overlay = new ComputerUseOverlay({
  translate: (key, values) => texts.t(key, values),
  appWindows: () => [],
});

beforeAll(() => texts.init({ ...i18nOptions, lng: 'en' }));
afterEach(() => overlay.closeOverlay());

async function shownPanel(): Promise<WebContents> {
  const find = () => BrowserWindow.getAllWindows().find((window) => window.id === overlay.panelWindowId());
  await expect.poll(() => find()?.isVisible()).toBe(true);
  return (find() as BrowserWindow).webContents;
}

const click = (action: string) =>
  `document.querySelector('[data-ui="computer-use-panel.${action}"]').click()`;

test('clicks on buttons of the panel reach the application, and the window fits the panel', async () => {
  const handle = vi.fn();
  overlay.setPanelActionHandler(handle);
  overlay.showRunning(null, 'Click');
  const panel = await shownPanel();
  await panel.executeJavaScript(click('take'));
  await expect.poll(() => handle.mock.calls).toEqual([['take']]);

  const answer = overlay.askOnPanel({ kind: 'edit', file: `${'A long name '.repeat(20)}.xlsx` });
  await expect.poll(() => panel.executeJavaScript('document.body.innerText')).toContain('Deny');
  const card = 'document.querySelector(".panel").getBoundingClientRect()';
  const height = (await panel.executeJavaScript(`Math.ceil(${card}.height)`)) as number;
  expect(height).toBeGreaterThan(120);
  await expect.poll(() => panel.executeJavaScript('innerHeight')).toBe(height + 32);
  await panel.executeJavaScript(click('deny'));
  expect(await answer).toBe('deny');
});

test.each([
  ['the next step is shown', () => overlay.updateRunningStep('Type')],
  ['the panel turns to the countdown', () => overlay.showCountdown(3, 0)],
])('a press on "Stop" counts although %s before it is released, or just before it', async (_, redraw) => {
  const handle = vi.fn();
  overlay.setPanelActionHandler(handle);
  overlay.showRunning(null, 'Click');
  const panel = await shownPanel();
  const place = `(() => {
    const { x, y, width, height } = document.querySelector('[data-ui="computer-use-panel.stop"]').getBoundingClientRect();
    return { x: x + width / 2, y: y + height / 2 };
  })()`;
  await expect.poll(() => panel.executeJavaScript('document.body.innerText')).toContain('Stop');
  const at = await panel.executeJavaScript(place);
  panel.debugger.attach();
  const mouse = (type: string) =>
    panel.debugger.sendCommand('Input.dispatchMouseEvent', { type, ...at, button: 'left', clickCount: 1 });

  await mouse('mousePressed');
  redraw();
  await mouse('mouseReleased');
  await expect.poll(() => handle.mock.calls).toEqual([['stop']]);
  await mouse('mousePressed');
  await mouse('mouseReleased');
  await expect.poll(() => handle.mock.calls).toEqual([['stop'], ['stop']]);
});

test('a long reason leaves the buttons on the screen, and a double click answers one question only', async () => {
  const reason = 'Because of this. '.repeat(2000);
  const first = overlay.askOnPanel({ kind: 'ask_app', app: 'Notes', reason });
  const panel = await shownPanel();
  await expect.poll(() => panel.executeJavaScript('document.body.innerText')).toContain('Notes');
  const button = `document.querySelector('[data-ui="computer-use-panel.allow_once"]')`;
  expect(await panel.executeJavaScript(`${button}.getBoundingClientRect().bottom`)).toBeLessThan(400);
  const press = (clicks: number) =>
    `${button}.dispatchEvent(new MouseEvent('click', { detail: ${clicks}, bubbles: true, cancelable: true })); 0`;
  await panel.executeJavaScript(press(1));
  expect(await first).toBe('allow_once');

  const second = overlay.askOnPanel({ kind: 'ask_app', app: 'Mail', reason: '' });
  await expect.poll(() => panel.executeJavaScript('document.body.innerText')).toContain('Mail');
  await panel.executeJavaScript(press(2));
  await panel.executeJavaScript(click('deny'));
  expect(await second).toBe('deny');
});

test('the countdown is updated without drawing the panel again', async () => {
  overlay.showCountdown(3, 0);
  const panel = await shownPanel();
  const ring = () =>
    panel.executeJavaScript('getComputedStyle(document.querySelector(".rest")).strokeDashoffset');
  overlay.tickCountdown(2, 0.4);
  await expect.poll(() => panel.executeJavaScript('document.body.innerText')).toContain('Continues 2s after');
  await expect.poll(ring).toBe('0.4px');
});
