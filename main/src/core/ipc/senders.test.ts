import { expect, test, vi } from 'vitest';
import { STREAM_TAKEN_CHANNEL } from '#shared/ipc/contract.ts';
import { FakeWindow } from '../windows/testing/fake-window.ts';
import { createSender } from './senders.ts';

test('sends an event with its arguments; closed windows and failed sends are ignored', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const error = vi.spyOn(console, 'error').mockImplementation(() => {});
  const window = new FakeWindow();
  const senders = createSender(window.asBrowserWindow);
  senders.app.shortcutOverrideCommand('canvas', 'zoomIn');
  expect(window.webContents.sent).toEqual([['app:shortcutOverrideCommand', 'canvas', 'zoomIn']]);

  window.webContents.send = () => {
    throw new Error('An object could not be cloned.');
  };
  senders.auth.surveyRequired();
  expect(error).toHaveBeenCalledWith('[PROJECT] ~ IPC send error:', 'An object could not be cloned.');

  window.destroy();
  senders.auth.surveyRequired();
  expect(warn).toHaveBeenCalledWith('[PROJECT] ~ IPC send skipped (destroyed):', 'auth:surveyRequired');
});

test('events for a loading page are queued until it has finished', () => {
  const { webContents, asBrowserWindow } = new FakeWindow();
  const { auth, config } = createSender(asBrowserWindow);
  webContents.on('did-finish-load', () => auth.emailVerificationSuccess());
  webContents.isLoading = true;
  const keys = Array.from({ length: 20 }, (_, i) => `project.${i}.includePatterns` as const);
  for (const key of keys) config.changed({ key, value: null });
  webContents.emit('did-finish-load');
  expect(webContents.sent).toEqual([]);
  // Each further listener would be taken for a leak.
  expect(webContents.listenerCount('did-stop-loading')).toBe(1);
  webContents.isLoading = false;
  webContents.emit('did-stop-loading');
  expect(webContents.sent).toEqual([
    ...keys.map((key) => ['config:changed', { key, value: null }]),
    ['auth:emailVerificationSuccess'],
  ]);
});

test('a stream message resolves when the page acknowledges it or is gone', async () => {
  const { webContents, asBrowserWindow } = new FakeWindow();
  const { code } = createSender(asBrowserWindow);
  const ends: string[] = [];
  const send = (data: string) => void code.terminalData({ id: 't', data }).then(() => ends.push(data));
  send('a');
  send('b');
  const [, pieceId] = webContents.sent[1] ?? [];
  webContents.emit('ipc-message', {}, STREAM_TAKEN_CHANNEL, pieceId);
  await expect.poll(() => ends).toEqual(['b']);
  // The page is loaded anew: its document takes nothing any more.
  webContents.emit('did-navigate');
  await expect.poll(() => ends).toEqual(['b', 'a']);
});
