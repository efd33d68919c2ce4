// @vitest-environment jsdom
import { act, render } from '@testing-library/react';
import i18next from 'i18next';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { openTestPage } from '#renderer/shared/testing/open-test-page.ts';
import type { TestBridge } from '#renderer/shared/testing/test-bridge.ts';
import type { UpdateState } from '#shared/ipc/namespaces/updater.ts';

let emit: TestBridge['emit'];

beforeEach(async () => {
  vi.useFakeTimers();
  history.replaceState(null, '', '?version=2.1.0&currentVersion=2.0.0');
  ({ emit } = await openTestPage());
  // The page reads its address once.
  const { AppUpdatePage } = await import('./app-update-page.tsx');
  render(<AppUpdatePage />);
});
afterEach(() => {
  vi.useRealTimers();
});

const part = (name: string) => document.querySelector<HTMLElement>(`[data-ui="app-update.${name}"]`);
const press = (name: string) => act(async () => part(name)?.click());
const update = (state: UpdateState) => act(() => emit('updater', 'updateState', state));
const text = () => part('root')?.textContent ?? '';

test('offers the version, shows the download and keeps the bar when a notice has no figure', async () => {
  expect(text()).toContain('v2.1.0');
  await press('download-install');
  expect(window.torvan.updater.downloadAndInstall).toHaveBeenCalledTimes(1);
  update({ state: 'downloading', percent: 41.6 });
  update({ state: 'downloading' });
  expect(document.querySelector('[role="progressbar"]')?.getAttribute('aria-valuenow')).toBe('42');
  expect(part('skip')).toBeNull();
  update({ state: 'installing' });
  expect(text()).toContain(i18next.t('settings:restarting'));
});

test('an error without a text has one all the same, and its button ends the offer', async () => {
  update({ state: 'error' });
  expect(text()).toContain(i18next.t('settings:updateError'));
  await press('close-error');
  expect(window.torvan.updater.skipUpdate).toHaveBeenCalledExactlyOnceWith('2.1.0');
});

test.each([
  ['ko', 'https://torvan.example/ko/download'],
  ['en', 'https://torvan.example/en/download'],
])('the download page opens in the language %s before the application goes', async (language, url) => {
  await act(() => i18next.changeLanguage(language));
  await press('troubleshooting');
  await press('manual-download');
  expect(window.torvan.app.openExternal).toHaveBeenCalledExactlyOnceWith(url);
  expect(window.torvan.window.forceQuitAll).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1000);
  expect(window.torvan.window.forceQuitAll).toHaveBeenCalledTimes(1);
});

test('a download page that does not open leaves the application running and says so', async () => {
  vi.mocked(window.torvan.app.openExternal).mockResolvedValue({ ok: false, error: 'no browser' });
  await press('troubleshooting');
  await press('manual-download');
  expect(text()).toContain(i18next.t('settings:managedUpdatesOpenFailed'));
  // It is not the update that failed, and the note follows the language.
  expect(text()).not.toContain(i18next.t('settings:updateError'));
  await act(() => i18next.changeLanguage('en'));
  expect(text()).toContain('Could not open the app download page.');
  vi.advanceTimersByTime(2000);
  expect(window.torvan.window.forceQuitAll).not.toHaveBeenCalled();
});
