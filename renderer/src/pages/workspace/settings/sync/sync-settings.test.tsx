// @vitest-environment jsdom
import { render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { beforeEach, expect, test, vi } from 'vitest';
import { projectIdAtom, projectPathAtom } from '#renderer/features/project/project.ts';
import { buildSettings } from '#renderer/shared/config/build-settings.ts';
import { configValuesAtom, writeConfig } from '#renderer/shared/config/page-config.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { openTestPage } from '#renderer/shared/testing/open-test-page.ts';
import type { SettingKey } from '#shared/settings/user-settings.ts';
import { AppSyncSettings } from './app-sync-settings.tsx';
import { ProjectDataSettings } from './project-data-settings.tsx';

beforeEach(async () => {
  await openTestPage('en');
  // Stands in for the real check: a pattern is valid unless it contains an opening bracket.
  vi.mocked(window.torvan.docSync.validateGlobPattern).mockImplementation(async (pattern) => ({
    ok: true,
    data: !pattern.includes('['),
  }));
  // Set anew before each test, because the object is shared and one test below switches it off.
  buildSettings.customSyncConfig = true;
});

/**
 * Reads the store and not the screen, so the tests can tell a stored value from one that is merely
 * displayed.
 */
const stored = (key: SettingKey) => pageStore.get(configValuesAtom)[key];
const interval = () => stored('sync.pollingIntervalSec');

function showApp(seconds: number) {
  // Goes in before rendering, so the first render already sees the interval and picks its unit by
  // it.
  pageStore.set(configValuesAtom, { 'sync.pollingIntervalSec': seconds });
  render(<AppSyncSettings />);
  return userEvent.setup();
}

/**
 * The role that a number input has; it is missing while sync is off.
 */
const field = () => screen.getByRole<HTMLInputElement>('spinbutton');
const chooseUnit = async (user: ReturnType<typeof userEvent.setup>, name: string) => {
  await user.click(screen.getByRole('button', { name: 'Sync interval' }));
  await user.click(screen.getByRole('option', { name }));
};

// The starting value decides the unit: 120 opens in minutes, so '0' ends as 1 minute, or 60
// seconds. 90 opens in seconds, and typing 60 must leave the field at '60' instead of turning it
// into 1 minute.
test.each([
  [10, '15', 15, '15'],
  [10, '2', 3, '3'],
  [10, '', 3, '3'],
  [120, '0', 60, '1'],
  [120, '60', 3600, '60'],
  [90, '60', 60, '60'],
])('from %i seconds, "%s" becomes %i', async (before, typed, after, shown) => {
  const user = showApp(before);
  await user.clear(field());
  if (typed) await user.type(field(), typed);
  // Before the field is left it shows exactly what was typed, even if that is empty or too small.
  expect(field().value).toBe(typed);
  // Moves the focus away, and the blur ends the typing and applies the minimum.
  await user.tab();
  expect([interval(), field().value]).toEqual([after, shown]);
});

test('a number that is still being typed is not stored', async () => {
  const user = showApp(10);
  await user.clear(field());
  await user.type(field(), '1');
  // 1 is below the minimum of 3 seconds, so the earlier 10 stands until the field is left.
  expect(interval()).toBe(10);
});

// 90 seconds are 1.5 minutes and round to 2; 30 are half a minute and round to 1. Going from
// minutes to seconds changes the display alone.
test.each([
  [90, 'min', 120],
  [30, 'min', 60],
  [120, 'sec', 120],
])('%i seconds in %s are %i', async (before, unit, after) => {
  const user = showApp(before);
  await chooseUnit(user, unit);
  expect(interval()).toBe(after);
});

test('what is too often is mended, and comes back after it was switched off', async () => {
  const user = showApp(2);
  // Mended by the effect on mounting, without any action of the user.
  expect(interval()).toBe(3);
  const toggle = screen.getByRole('switch', { name: 'Auto Sync' });
  await user.click(toggle);
  expect(interval()).toBe(0);
  await user.click(toggle);
  expect(interval()).toBe(3);
});

test('without the choice of an interval there is a switch alone', async () => {
  buildSettings.customSyncConfig = false;
  const user = showApp(120);
  const toggle = screen.getByRole('switch', { name: 'Auto Sync' });
  await user.click(toggle);
  await user.click(toggle);
  // The default and not the earlier 120, as the plain switch remembers nothing.
  expect(interval()).toBe(10);
  expect(screen.queryByRole('spinbutton')).toBeNull();
});

test('rules are checked, and join those that came meanwhile', async () => {
  const user = showApp(10);
  const rules = () => stored('sync.includePatterns');
  const rule = screen.getByRole('textbox', { name: 'Include Rules' });
  // user-event reads a doubled bracket as one literal '[', so the text entered is a single
  // bracket, which the stub refuses.
  await user.type(rule, '[[{Enter}');
  await screen.findByText(/^Invalid pattern/);
  await user.clear(rule);
  expect(screen.queryByText(/^Invalid pattern/)).toBeNull();

  // Holds the check open until `resolve` is called, so that the list can change in between.
  const { promise, resolve } = Promise.withResolvers<{ ok: true; data: boolean }>();
  // Applies to the next call only; later checks get the stub from `beforeEach` again.
  vi.mocked(window.torvan.docSync.validateGlobPattern).mockReturnValueOnce(promise);
  await user.type(rule, ' *.pdf {Enter}');
  // Another writer changes the list while the check is pending. Had `add` built on the list it
  // started with, this rule would be lost.
  writeConfig('sync.includePatterns', ['Reports/**']);
  await screen.findByText('Reports/**');
  resolve({ ok: true, data: true });
  await screen.findByText('*.pdf');
  // A pattern already in the list is entered again and must not appear twice.
  await user.type(rule, '*.pdf{Enter}');
  expect(rules()).toEqual(['Reports/**', '*.pdf']);
  await user.click(screen.getByRole('button', { name: 'Remove Reports/**' }));
  expect(rules()).toEqual(['*.pdf']);
});

test('without a folder there are no rules of its own', () => {
  pageStore.set(projectPathAtom, null);
  render(<ProjectDataSettings />);
  expect(screen.getByText('No project is open')).not.toBeNull();
  expect(screen.queryByRole('switch')).toBeNull();
});

// Running application sync hands over its interval, while 0 gives the default of 10.
test.each([
  [120, 120],
  [0, 10],
])('a folder that no longer follows %i seconds starts with %i of its own', async (app, own) => {
  pageStore.set(configValuesAtom, { 'sync.pollingIntervalSec': app });
  pageStore.set(projectPathAtom, '/papers');
  pageStore.set(projectIdAtom, 5);
  render(<ProjectDataSettings />);
  const user = userEvent.setup();
  const follow = screen.getByRole('switch', { name: 'Follow app sync settings' });
  await user.click(follow);
  expect(stored('project.5.pollingIntervalSec')).toBe(own);
  await user.click(screen.getByRole('switch', { name: 'Auto Sync' }));
  // 0 and not null: the project is switched off by itself and still does not follow the
  // application.
  expect(stored('project.5.pollingIntervalSec')).toBe(0);
  await user.click(follow);
  expect(stored('project.5.pollingIntervalSec')).toBeNull();
});
