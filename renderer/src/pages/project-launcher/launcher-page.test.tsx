// @vitest-environment jsdom
import { fireEvent, render, screen, waitFor } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import i18next from 'i18next';
import { beforeEach, expect, test, vi } from 'vitest';
import { openTestPage } from '#renderer/shared/testing/open-test-page.ts';
import type { TestBridge } from '#renderer/shared/testing/test-bridge.ts';
import { LauncherPage } from './launcher-page.tsx';

// Hoisted above the imports, so that modules which read `platform` while loading already find it.
vi.hoisted(() => vi.stubGlobal('platform', 'darwin'));

let bridge: TestBridge;

// A new bridge for each test, so that answers and recorded calls do not carry over. Every request
// made by `fetch` is answered with the same user.
beforeEach(async () => {
  bridge = await openTestPage();
  vi.stubGlobal('fetch', async () => Response.json({ username: 'Mina' }));
});

/**
 * Each call has one argument, so flattening the argument lists gives the opened paths in order,
 * with null for a new project.
 */
const opened = () => vi.mocked(window.torvan.project.openWorkspaceWindow).mock.calls.flat();

test('the last used folder opens by Enter, the others by a click', async () => {
  const user = userEvent.setup();
  vi.mocked(window.torvan.project.getRecentProjects).mockResolvedValue({
    ok: true,
    data: { projectPaths: ['/Users/me/Docs/Plan', '/Users/me2/Plan'], homePath: '/Users/me' },
  });
  render(<LauncherPage />);
  const projects = await screen.findAllByTitle(/Plan/);
  // The second path begins with the same letters as the home folder but lies outside it, so it
  // must not be shortened to `~`.
  expect(projects.map(({ textContent }) => textContent)).toEqual(['Plan~/Docs/Plan', 'Plan/Users/me2/Plan']);
  // Nothing is focused beforehand: Enter has to work on the page as it first appears.
  await user.keyboard('{Enter}');
  await user.click(projects[1] as HTMLElement);
  expect(opened()).toEqual(['/Users/me/Docs/Plan', '/Users/me2/Plan']);
  expect(await screen.findByText(i18next.t('auth:userDisplayName', { name: 'Mina' }))).toBeTruthy();
});

// The name comes from the project's record and not from its path, where `Q1: plans` is spelt `Q1_
// plans`.
test('an integrated project is called as its user did, and lies where its folders do', async () => {
  const projectPath = '/Users/me/Library/links/Q1_ plans';
  const sources = ['/Users/me/Reports', '/Volumes/nas/Plans'].map((path) => ({ path, isAvailable: true }));
  const { getRecentProjects, listIntegratedProjects } = window.torvan.project;
  vi.mocked(getRecentProjects).mockResolvedValue({
    ok: true,
    data: { projectPaths: [projectPath], homePath: '/Users/me' },
  });
  const joined = { projectId: 8, projectPath, name: 'Q1: plans', sources };
  vi.mocked(listIntegratedProjects).mockResolvedValue({ ok: true, data: [joined] });
  render(<LauncherPage />);
  // The first source is named and the others are counted, which with two sources leaves 1.
  const location = i18next.t('project:integrated.sourceSummary', { path: '~/Reports', count: 1 });
  expect((await screen.findByTitle(projectPath)).textContent).toBe(`Q1: plans${location}`);
});

test('a double click opens a folder once', async () => {
  const projectPaths = ['/Users/me/Docs/Plan'];
  const { getRecentProjects, openWorkspaceWindow } = window.torvan.project;
  vi.mocked(getRecentProjects).mockResolvedValue({ ok: true, data: { projectPaths, homePath: '' } });
  // Left pending so that the second click comes while the first opening is still under way; an
  // immediate answer would not test that.
  const isOpen = Promise.withResolvers<{ ok: true; data: undefined }>();
  vi.mocked(openWorkspaceWindow).mockReturnValue(isOpen.promise);
  render(<LauncherPage />);
  await userEvent.setup().dblClick(await screen.findByTitle(/Plan/));
  expect(opened()).toEqual(projectPaths);
  // The path being opened is kept in the module and outlives the test, so the opening is completed
  // here to release it.
  isOpen.resolve({ ok: true, data: undefined });
});

test('folders that were cleared by the menu are gone as soon as its question is answered', async () => {
  const listed = vi.mocked(window.torvan.project.getRecentProjects);
  listed.mockResolvedValue({ ok: true, data: { projectPaths: ['/Plan'], homePath: '' } });
  render(<LauncherPage />);
  await screen.findByTitle('/Plan');
  // The new answer is set before the focus event, as that event is what brings on the second read.
  listed.mockResolvedValue({ ok: true, data: { projectPaths: [], homePath: '' } });
  fireEvent.focus(window);
  await screen.findByText(i18next.t('project:projectSelect.noRecentProjects'));
});

test('without a recent folder there is still a way in, and one out', async () => {
  // A failed read has to look like an empty list, with the buttons still usable.
  vi.mocked(window.torvan.project.getRecentProjects).mockResolvedValue({ ok: false, error: 'no database' });
  render(<LauncherPage />);
  await screen.findByText(i18next.t('project:projectSelect.noRecentProjects'));
  screen.getByRole('button', { name: i18next.t('project:projectSelect.newProject') }).click();
  // Stands for a choice in the application's menu, which reaches the page as an event and not as a
  // click.
  bridge.emit('project', 'openProject', '/chosen/in/the/menu');
  expect(opened()).toEqual([null, '/chosen/in/the/menu']);
  screen.getByRole('button', { name: i18next.t('auth:logout') }).click();
  // Logging out takes effect only after the click has returned, hence the wait.
  await waitFor(() => expect(window.torvan.auth.clearTokenAndRestart).toHaveBeenCalled());
});
