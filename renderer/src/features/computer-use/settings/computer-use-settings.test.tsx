// @vitest-environment jsdom
import { act, fireEvent, render, screen, within } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { configValuesAtom } from '#renderer/shared/config/page-config.ts';
import { keepFocus } from '#renderer/shared/layers/keep-focus.ts';
import { installDismissableLayerListeners } from '#renderer/shared/layers/layer-listeners.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { openTestPage } from '#renderer/shared/testing/open-test-page.ts';
import type { InstalledApp, PermissionStatus } from '#shared/computer-use/apps.ts';
import { ComputerUseSettings } from './computer-use-settings.tsx';

const mac: PermissionStatus = { platform: 'mac', osSupported: true, accessibility: true, screen: true };
const app = (name: string, changes: Partial<InstalledApp> = {}): InstalledApp => ({
  id: `com.example.${name.toLowerCase()}`,
  name,
  path: `/Applications/${name}.app`,
  running: false,
  blockReason: null,
  ...changes,
});

beforeEach(async () => {
  await openTestPage('en');
  vi.mocked(window.torvan.computerUse.appIcons).mockResolvedValue({ ok: true, data: {} });
});

async function show(settings: { mode?: unknown; apps?: unknown; status?: PermissionStatus } = {}) {
  const { mode = 'ask', apps = [], status = { ...mac, platform: 'windows' } } = settings;
  pageStore.set(configValuesAtom, { 'computerUse.mode': mode, 'computerUse.allowedApps': apps });
  vi.mocked(window.torvan.computerUse.permissionStatus).mockResolvedValue({ ok: true, data: status });
  await act(async () => render(<ComputerUseSettings />));
  return userEvent.setup();
}
const choose = (name: string) => userEvent.click(screen.getByRole('radio', { name }));
const warning = () => screen.queryByText(/^Runs without approval/);

test.each([
  ['off', 'Off'],
  ['whatever', 'Off'],
  ['ask', 'Ask'],
  ['allow_all', 'Allow all'],
])('the stored mode "%s" is shown as "%s"', async (mode, name) => {
  await show({ mode, apps: [app('Mail')] });
  expect(screen.getByRole('radio', { checked: true }).textContent).toBe(name);
  expect(warning() !== null).toBe(mode === 'allow_all');
  const buttons = [...screen.getAllByRole('button')].filter((button) => !button.matches(':disabled'));
  expect(buttons).toHaveLength(name === 'Off' ? 0 : 2);
});

const dialog = () => screen.queryByRole('dialog', { name: 'Computer use needs macOS permissions' });

test.each<[from: string, to: string, PermissionStatus, asks: boolean]>([
  ['off', 'Ask', { ...mac, screen: false }, true],
  ['off', 'Allow all', { ...mac, accessibility: false }, true],
  ['ask', 'Allow all', { ...mac, screen: false }, false],
  ['off', 'Ask', mac, false],
  ['off', 'Ask', { ...mac, osSupported: false, screen: false }, false],
  ['off', 'Ask', { ...mac, platform: 'windows', screen: false }, false],
])('from "%s" to "%s" with %o, missing permissions are asked for: %s', async (mode, to, status, asks) => {
  await show({ mode, status });
  await choose(to);
  expect(window.torvan.config.set).toHaveBeenCalledWith(
    'computerUse.mode',
    to === 'Ask' ? 'ask' : 'allow_all',
  );
  expect(dialog() !== null).toBe(asks);
});

test('the permissions are checked again when the user comes back from the system settings', async () => {
  const person = await show({ status: { ...mac, screen: false } });
  await person.click(screen.getByRole('button', { name: 'Permissions needed' }));
  const [, openScreen] = within(dialog() ?? document.body).getAllByRole('button');
  if (openScreen) await person.click(openScreen);
  expect(window.torvan.computerUse.openPermissionSettings).toHaveBeenCalledWith('screen');
  vi.mocked(window.torvan.computerUse.permissionStatus).mockResolvedValue({ ok: true, data: mac });
  await act(async () => fireEvent.focus(window));
  await person.click(within(dialog() ?? document.body).getByRole('button', { name: 'Done' }));
  expect(dialog()).toBeNull();
  expect(screen.queryByRole('button', { name: 'Permissions needed' })).toBeNull();
  expect(screen.queryByText(/^Turn on Torvan/)).toBeNull();
});

test('an unsupported version of macOS is reported, without asking for permissions', async () => {
  await show({ status: { ...mac, osSupported: false, accessibility: false, screen: false } });
  expect(screen.getByText('Requires macOS 14 or later.')).toBeTruthy();
  expect(screen.queryByText('macOS permissions')).toBeNull();
});

async function openPicker(apps: InstalledApp[]) {
  vi.mocked(window.torvan.computerUse.listInstalledApps).mockResolvedValue({ ok: true, data: apps });
  const person = await show({ apps: [app('Mail')] });
  await person.click(screen.getByRole('button', { name: 'Add app' }));
  return person;
}
const rows = () =>
  [...document.querySelectorAll('[data-ui="computer-use-app-picker.list"] :is(p, button)')].map(
    (row) => `${row.textContent}${row.matches(':disabled') ? ' (disabled)' : ''}`,
  );

test('an application can be found, added and removed', async () => {
  onTestFinished(keepFocus());
  const person = await openPicker([
    app('Notes', { running: true }),
    app('Terminal', { running: true, blockReason: 'terminal' }),
    app('Mail'),
    app('Calendar'),
  ]);
  expect(rows()).toEqual([
    'Running',
    'Notes',
    'TerminalTerminals cannot be used. (disabled)',
    'Installed',
    'MailAdded (disabled)',
    'Calendar',
  ]);
  // The search field has the focus.
  await person.keyboard(' CALE');
  expect(rows()).toEqual(['Installed', 'Calendar']);
  await person.click(screen.getByRole('button', { name: 'Calendar' }));
  expect(rows()).toEqual(['Installed', 'CalendarAdded (disabled)']);
  const { id, name, path } = app('Calendar');
  expect(window.torvan.config.set).toHaveBeenLastCalledWith('computerUse.allowedApps', [
    expect.objectContaining({ name: 'Mail' }),
    { id, name, path },
  ]);
  await person.keyboard('ndars');
  expect(rows()).toEqual(['No matching apps']);

  const uninstall = installDismissableLayerListeners();
  await person.keyboard('{Escape}');
  uninstall();
  expect(rows()).toEqual([]);
  expect(document.activeElement?.textContent).toBe('Add app');

  const [removeMail] = screen.getAllByRole('button', { name: 'Remove' });
  if (removeMail) await person.click(removeMail);
  expect(window.torvan.config.set).toHaveBeenLastCalledWith('computerUse.allowedApps', [{ id, name, path }]);
});

test('an error is shown if the list of applications can’t be loaded', async () => {
  vi.mocked(window.torvan.computerUse.listInstalledApps).mockResolvedValue({ ok: false, error: 'gone' });
  const person = await show();
  await person.click(screen.getByRole('button', { name: 'Add app' }));
  expect(rows()).toEqual(['Could not load the app list.']);
});

test('the icons of many applications are loaded in several calls', async () => {
  const { appIcons } = window.torvan.computerUse;
  const icon = 'data:image/png;base64,AA==';
  // The main process also ignores more than 80 paths.
  vi.mocked(appIcons).mockImplementation(async (paths) => ({
    ok: true,
    data: Object.fromEntries(paths.slice(0, 80).map((path) => [path, icon])),
  }));
  vi.mocked(appIcons).mockResolvedValueOnce({ ok: false, error: 'busy' });
  const apps = Array.from({ length: 100 }, (_, index) => app(`App ${index}`));
  await show({ apps });
  expect(document.querySelectorAll('img')).toHaveLength(20);
  await act(async () => render(<ComputerUseSettings />));
  expect(document.querySelectorAll('img')).toHaveLength(200);
  expect(appIcons).toHaveBeenCalledTimes(3);
});
