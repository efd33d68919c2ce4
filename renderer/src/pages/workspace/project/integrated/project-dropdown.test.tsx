// @vitest-environment jsdom
import { render, screen, waitFor } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import i18next from 'i18next';
import { StrictMode } from 'react';
import { toast } from 'sonner';
import { beforeEach, expect, test, vi } from 'vitest';
import { projectPathAtom } from '#renderer/features/project/project.ts';
import { installDismissableLayerListeners } from '#renderer/shared/layers/layer-listeners.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { openTestPage } from '#renderer/shared/testing/open-test-page.ts';
import { ProjectDropdown } from './project-dropdown.tsx';
import { buildDefaultName, selectedPathsAtom } from './project-rows.ts';

// Hoisted above the imports, so that the global is set before the imported modules are evaluated
// and might read it.
vi.hoisted(() => vi.stubGlobal('platform', 'darwin'));

/**
 * Takes the expected texts from the same translations as the components, so a changed wording does
 * not break the tests.
 */
const t = (key: string, values = {}) =>
  i18next.t(`project:integrated.${key}` as 'project:integrated.title', values);
/**
 * An integrated project of papers and plans, in that order; a test below ticks them the other way
 * round.
 */
const joined = {
  projectId: 9,
  projectPath: '/joined/Both',
  name: 'Both',
  sources: ['/home/me/papers', '/home/me/plans'].map((path) => ({ path, isAvailable: true })),
};

// The page store is shared by the tests, so the open path and the ticks are set afresh for each.
// '/home/me2/notes' begins with the same letters as the home path '/home/me' but lies outside it,
// and must not be shortened to '~'.
beforeEach(async () => {
  await openTestPage();
  pageStore.set(projectPathAtom, '/home/me/papers');
  pageStore.set(selectedPathsAtom, []);
  const { project } = window.torvan;
  vi.mocked(project.getRecentProjects).mockResolvedValue({
    ok: true,
    data: {
      projectPaths: ['/home/me/papers', '/home/me/plans', '/home/me2/notes', joined.projectPath],
      homePath: '/home/me',
    },
  });
  vi.mocked(project.listIntegratedProjects).mockResolvedValue({ ok: true, data: [joined] });
  vi.mocked(project.countSupportedDocuments).mockResolvedValue({ ok: true, data: 1200 });
  const remove = installDismissableLayerListeners();
  // Vitest runs a function returned from beforeEach after the test, which takes the listeners off
  // again.
  return () => remove();
});

/**
 * Renders in StrictMode, where React runs effects, cleans them up and runs them again in
 * development, so the loading and counting hooks must bear that. Rows are returned in the order
 * shown, and press clicks a button by its label.
 */
async function openDropdown() {
  const user = userEvent.setup({ pointerEventsCheck: 0 });
  render(
    <StrictMode>
      <ProjectDropdown />
    </StrictMode>,
  );
  // While the list is closed, the trigger is the sole button, so no name is needed to find it.
  await user.click(screen.getByRole('button'));
  const rows = await screen.findAllByRole('checkbox');
  return { user, rows, press: (name: string) => user.click(screen.getByRole('button', { name })) };
}

const openPath = () => pageStore.get(projectPathAtom);

test('the open project stands first; an integrated one can only be opened by itself', async () => {
  const { user, rows, press } = await openDropdown();
  const [papers, plans, notes, both] = rows as [HTMLElement, HTMLElement, HTMLElement, HTMLElement];
  expect(rows.map((row) => row.closest('li')?.textContent)).toEqual([
    `papers${t('currentBadge')}~/papers`,
    'plans~/plans',
    'notes/home/me2/notes',
    `Both${t('integratedBadge')}${t('sourceSummary', { path: '~/papers', count: 1 })}`,
  ]);
  const usable = () => rows.map((row) => !(row as HTMLInputElement).disabled);
  // One plain folder ticked blocks the integrated project, as it cannot become part of another.
  // With the integrated one ticked it is the other way round, and its own row stays usable so that
  // it can be unticked.
  await user.click(papers);
  expect(usable()).toEqual([true, true, true, false]);
  expect(screen.getByText(`※ ${t('nestedDisabled')}`)).toBeTruthy();
  await user.click(papers);
  await user.click(both);
  expect(usable()).toEqual([false, false, false, true]);
  // With a single row ticked, the main button opens it directly, without the form.
  await press(t('move'));
  expect([openPath(), pageStore.get(selectedPathsAtom)]).toEqual([joined.projectPath, []]);
  expect([plans, notes].some((row) => row.isConnected)).toBe(false);
});

test('the same folders are the same project', async () => {
  const said = vi.spyOn(toast, 'success');
  const { user, rows, press } = await openDropdown();
  // Ticks plans before papers, the reverse of joined.sources: the match must not depend on order.
  for (const row of [rows[1], rows[0]]) await user.click(row as HTMLElement);
  await press(t('create'));
  expect([openPath(), said.mock.lastCall?.[0]]).toEqual([joined.projectPath, t('openedExisting')]);
});

test('folders become one project once their documents are counted', async () => {
  const { project } = window.torvan;
  const refused = vi.spyOn(toast, 'error');
  // plans has 1200 documents, while the count for notes fails until the mock is replaced further
  // down.
  vi.mocked(project.countSupportedDocuments).mockImplementation(async (path) =>
    path.endsWith('notes') ? { ok: false, error: '' } : { ok: true, data: 1200 },
  );
  const { user, rows, press } = await openDropdown();
  for (const row of [rows[1], rows[2]]) await user.click(row as HTMLElement);
  await press(t('create'));
  const create = () => screen.getByRole<HTMLButtonElement>('button', { name: t('create') });
  const retry = await screen.findByRole('button', { name: t('retry') });
  expect(create().disabled).toBe(true);
  vi.mocked(project.countSupportedDocuments).mockResolvedValue({ ok: true, data: 34 });
  await user.click(retry);
  // 1200 + 34 = 1234: the retry counts notes alone and keeps the number of plans. Had both been
  // counted again, the sum would be 68.
  await screen.findByText(t('counterUnlimited', { value: (1234).toLocaleString() }));
  // The button's key changes once all is counted, so it is mounted anew and autoFocus works again;
  // the name is still untouched at this point.
  expect(document.activeElement).toBe(create());

  const name = screen.getByRole<HTMLInputElement>('textbox');
  expect(name.value).toBe('plans+notes');
  await user.clear(name);
  // The cleared field stays empty instead of falling back to 'plans+notes', and a blank name
  // blocks creating.
  expect([name.value, create().disabled]).toEqual(['', true]);
  await user.type(name, ' Later ');
  expect(document.activeElement).toBe(name);

  // The first attempt is refused with a reason, the second succeeds.
  vi.mocked(project.createIntegratedProject)
    .mockResolvedValueOnce({ ok: true, data: { ok: false, reason: 'linkFailed' } })
    .mockResolvedValueOnce({ ok: true, data: { ok: true, projectPath: '/joined/Later', projectId: 10 } });
  await user.click(create());
  await waitFor(() => expect(refused).toHaveBeenCalledWith(t('createFailed.linkFailed')));
  // Until the new project is known, a second press would make another one of the same folders.
  const list = Promise.withResolvers<{ ok: true; data: [] }>();
  // mockClear forgets the calls made on opening, so the wait below sees the new one. The
  // unresolved promise holds the form in its busy state.
  vi.mocked(project.listIntegratedProjects).mockClear().mockReturnValue(list.promise);
  await user.click(create());
  await waitFor(() => expect(project.listIntegratedProjects).toHaveBeenCalled());
  // Escape must not close the popover while the project is being created, so the disabled button
  // is still found.
  await user.keyboard('{Escape}');
  expect(screen.getByRole<HTMLButtonElement>('button', { name: t('creating') }).disabled).toBe(true);
  list.resolve({ ok: true, data: [] });
  await waitFor(() => expect(openPath()).toBe('/joined/Later'));
  // The blanks around ' Later ' are trimmed, and the paths come in the order of ticking.
  expect(project.createIntegratedProject).toHaveBeenCalledWith({
    name: 'Later',
    sourcePaths: ['/home/me/plans', '/home/me2/notes'],
  });
});

test('a default name is cut between characters', () => {
  // 99 + 1 + 1 makes 101 characters, cut to 100, so the 'b' is lost.
  expect(buildDefaultName(['a'.repeat(99), 'b'])).toHaveLength(100);
  // The emoji takes two UTF-16 units, here the 100th and the 101st. The cut would keep the first
  // half alone, which is then removed, leaving 98 letters and the '+'.
  expect(buildDefaultName(['a'.repeat(98), '🐋'])).toBe(`${'a'.repeat(98)}+`);
});
