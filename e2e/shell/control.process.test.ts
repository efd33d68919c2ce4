import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { RunningApplication } from '#chromium-shell/testing/start-application.ts';
import { connectToShell, type RemoteShell } from './remote.ts';

const folder = mkdtempSync(join(tmpdir(), 'torvan-control-'));
let application: RunningApplication;
let shell: RemoteShell;

beforeAll(async () => {
  application = new RunningApplication(folder);
  await application.hear('loaded');
  shell = await connectToShell(folder);
});

beforeEach(() => {
  application.told.length = 0;
});

afterAll(async () => {
  await shell.quit();
  expect(await application.exitCode()).toBe(0);
  rmSync(folder, { recursive: true });
});

test('dialogs take the answers laid out for them, and are cancelled without', async () => {
  await shell.answerNextDialog({ paths: ['/documents'] });
  await shell.answerNextDialog({ button: 'Yes' });
  for (const item of ['Ask', 'Choose', 'Ask']) await shell.clickMenuItem('application', 'Test', item);
  await application.hear('answer', 1);
  expect(application.told.map(([, answer]) => answer)).toEqual([0, ['/documents'], 1]);
  expect((await shell.dialogs()).map(({ kind, message }) => kind + message)).toEqual([
    'messageSure?',
    'open',
    'messageSure?',
  ]);
});

test('what reaches the desktop can be read and clicked, what the desktop sends can be raised', async () => {
  await shell.clickMenuItem('application', 'Test', 'Notify');
  expect(await shell.notifications()).toEqual([{ title: 'News', body: 'Read' }]);
  await shell.clickNotification('News');
  await application.hear('clicked');
  expect(await shell.notifications()).toEqual([]);
  await shell.clickMenuItem('application', 'Test', 'Visit');
  expect(await shell.opened()).toEqual(['https://example.com/']);
  await shell.clickMenuItem('application', 'Test', 'List');
  expect(await shell.jumpList()).toEqual([{ type: 'recent' }]);
  await shell.clickMenuItem('application', 'Test', 'Offer');
  await shell.clickMenuItem('context', 'Take');
  await application.hear('menu closed');
  await shell.clickMenuItem('application', 'Test', 'Offer');
  await shell.dismissContextMenu();
  await expect.poll(() => application.told.slice(-3)).toEqual([['taken'], ['menu closed'], ['menu closed']]);
  await shell.openUrl('torvan://link');
  await application.hear('open-url', 'torvan://link');
  await shell.activate();
  await application.hear('activate');
  await expect(shell.clickMenuItem('application', 'Test', 'Missing')).rejects.toThrow('Test > Missing');
});

test('the overlay can be read and clicked, and is not listed among the windows', async () => {
  await shell.clickMenuItem('application', 'Test', 'Float');
  await expect.poll(() => shell.overlay()).toEqual({ borders: 1, panel: ['At work', 'Stop it'] });
  expect(await shell.windows()).toHaveLength(1);
  await shell.clickOverlayButton('Stop it');
  await application.hear('pressed', 'panel://stop');
  await expect(shell.clickOverlayButton('Go on')).rejects.toThrow('Go on');
});

test('only who knows the secret of the run is answered', async () => {
  const { port } = JSON.parse(readFileSync(join(folder, 'control.json'), 'utf8'));
  const answer = await fetch(`http://127.0.0.1:${port}/quit`, { method: 'POST', body: '[]' });
  expect(answer.status).toBe(403);
});
