// @vitest-environment jsdom
import { act, fireEvent, render, screen, waitFor, within } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import i18next from 'i18next';
import { toast } from 'sonner';
import { beforeEach, expect, test, vi } from 'vitest';
import { projectIdAtom, projectPathAtom } from '#renderer/features/project/project.ts';
import {
  activeScopeGroupIdAtom,
  replaceScopeGroup,
  scopeGroupListAtom,
  scopeGroupModeEnabledAtom,
  setScopeGroupModeEnabled,
} from '#renderer/features/project/scope-groups.ts';
import { QueryProvider } from '#renderer/shared/account/query-client.tsx';
import { installDismissableLayerListeners } from '#renderer/shared/layers/layer-listeners.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { openTestPage } from '#renderer/shared/testing/open-test-page.ts';
import type { FileTreeEntry } from '#shared/ipc/namespaces/doc-sync.ts';
import type { ScopeGroupRecord } from '#shared/ipc/namespaces/scope-group.ts';
import { scopeGroupActions, watchScopeGroups } from './scope-group-actions.ts';
import { ScopeGroupPromptOverlay } from './scope-group-prompt-overlay.tsx';
import { ScopeGroupSection } from './scope-group-section.tsx';

// Hoisted above the imports, so modules that read `platform` while loading already find it.
vi.hoisted(() => vi.stubGlobal('platform', 'darwin'));

/**
 * The cast names one existing key to satisfy the typed translations, while the real key is put
 * together at run time.
 */
const t = (key: string, values = {}) =>
  i18next.t(`common:scopeGroup.${key}` as 'common:scopeGroup.addButton', values);
/**
 * Two documents lie under 'contracts', one of them in a subfolder, and one under 'notes'. The
 * counts expected below follow from this.
 */
const entries: FileTreeEntry[] = ['contracts/a.pdf', 'contracts/old/b.pdf', 'notes/c.md'].map((path) => ({
  path,
  isFolder: false,
}));

/**
 * Belongs to project 7, the one opened before each test, and counts one document unless told
 * otherwise.
 */
function groupOf(id: number, name: string, folders: string[], selectedDocumentCount = 1): ScopeGroupRecord {
  const times = { createdAt: id, updatedAt: id };
  return { id, projectId: 7, name, selectedTargets: { folders }, selectedDocumentCount, ...times };
}

beforeEach(async () => {
  // Comes first, because the lines below put their answers into `window.torvan`.
  await openTestPage();
  // The virtual list shows lines only where it has room.
  vi.spyOn(Element.prototype, 'clientHeight', 'get').mockReturnValue(400);
  const { scopeGroup, docSync } = window.torvan;
  // 'gone' is not among the entries, and 'Notes' counts no documents; two tests rely on these.
  vi.mocked(scopeGroup.listGroups).mockResolvedValue({
    ok: true,
    data: [groupOf(1, 'Contracts', ['contracts', 'gone']), groupOf(2, 'Notes', ['notes'], 0)],
  });
  vi.mocked(scopeGroup.getActiveGroupId).mockResolvedValue({ ok: true, data: 1 });
  vi.mocked(scopeGroup.loadScopeSelectionFileEntries).mockResolvedValue({ ok: true, data: { entries } });
  // Answers with id 3 each time and lets the request overwrite the other fields.
  vi.mocked(scopeGroup.createGroup).mockImplementation(async (group) => ({
    ok: true,
    data: { ...groupOf(3, group.name, []), ...group },
  }));
  // The name may be left out of a change, hence the default.
  vi.mocked(scopeGroup.updateGroup).mockImplementation(async ({ id, name = '', ...change }) => ({
    ok: true,
    data: { ...groupOf(id, name, []), ...change } as ScopeGroupRecord,
  }));
  setBusy(docSync, false);
  pageStore.set(projectPathAtom, '/papers');
  pageStore.set(projectIdAtom, 7);
  // Switched on after the project is set, because the mode is stored per project.
  setScopeGroupModeEnabled(true);
  // The watcher starts last, so its first load finds project 7 and the answers prepared above.
  // Vitest calls the returned function after each test, which ends the listeners.
  const stops = [installDismissableLayerListeners(), watchScopeGroups()];
  return () => stops.forEach((stop) => void stop());
});

/**
 * Scanning is always reported, so the tests also show that only local jobs count as being busy.
 */
function setBusy(docSync: typeof window.torvan.docSync, hasLocalJobs: boolean): void {
  vi.mocked(docSync.getBusyState).mockResolvedValue({ ok: true, data: { isScanning: true, hasLocalJobs } });
}

/**
 * Renders the section and the overlay together, since both depend on the same atoms, and waits
 * until the groups have loaded.
 */
async function showGroups() {
  // The 0 switches off user-event's check for `pointer-events`, so presses aren't refused because
  // of styles.
  const user = userEvent.setup({ pointerEventsCheck: 0 });
  render(
    <>
      <ScopeGroupSection />
      <ScopeGroupPromptOverlay />
    </>,
    { wrapper: QueryProvider },
  );
  await screen.findByRole('button', { name: /^Contracts/ });
  // Searches the whole page unless a narrower scope, such as a dialog, is given.
  const press = (name: string | RegExp, within_ = screen) =>
    user.click(within_.getByRole('button', { name }));
  return { user, press };
}

const activeId = () => pageStore.get(activeScopeGroupIdAtom);

test('a press makes a group active or gives it up; work under way is asked about first', async () => {
  const { press } = await showGroups();
  await press(/^Notes/);
  await waitFor(() => expect(activeId()).toBe(2));
  // A group without documents cannot be asked about.
  expect(screen.getByText(t('promptOverlay.emptyActiveGroup.title'))).toBeTruthy();

  setBusy(window.torvan.docSync, true);
  // Both rounds press the group that is already active, which asks to give it up. Cancelling keeps
  // 2, and confirming leaves null.
  for (const [answer, expected] of [
    ['cancel', 2],
    ['confirm', null],
  ] as const) {
    await press(/^Notes/);
    await screen.findByText(t('switchConfirm.processingTitle'));
    await press(t(`switchConfirm.${answer}`));
    expect(activeId()).toBe(expected);
  }
  // Two calls for three presses: the cancelled one stored nothing.
  expect(vi.mocked(window.torvan.scopeGroup.setActiveGroupId).mock.calls).toEqual([
    [7, 2],
    [7, null],
  ]);
  expect(screen.getByText(t('promptOverlay.missingActiveGroup.title'))).toBeTruthy();
});

test('a group keeps those of its folders that are still there', async () => {
  const { user, press } = await showGroups();
  // The first menu belongs to 'Contracts', the first group in the list.
  await user.click(screen.getAllByRole('button', { name: t('groupCard.moreMenu') })[0] as HTMLElement);
  await user.click(screen.getByRole('menuitem', { name: t('groupCard.edit') }));
  const dialog = within(await screen.findByRole('dialog'));
  // Where there is no limit, none is spoken of.
  expect(dialog.queryByText(new RegExp(`[/·]|${t('selectionDialog.unlimitedLimit')}`))).toBeNull();
  const box = (name: string) =>
    dialog.findByRole<HTMLInputElement>('checkbox', { name: t('selectionDialog.selectFolder', { name }) });
  // Sums up a checkbox in words: 'covered' is one that can't be changed, 'mixed' one whose folder
  // is chosen in part.
  const state = async (name: string) => {
    const { checked, disabled, indeterminate } = await box(name);
    return [checked && 'ticked', disabled && 'covered', indeterminate && 'mixed'].filter(Boolean).join(' ');
  };
  // 'papers' is the project folder itself, and it is mixed because only 'contracts' below it is
  // ticked.
  expect([await state('contracts'), await state('papers'), await state('notes')]).toEqual([
    'ticked',
    'mixed',
    '',
  ]);
  await press(t('selectionDialog.expandAllButton'), dialog as never);
  // The subfolder is included through 'contracts', so it is ticked but can't be changed by itself.
  expect(await state('old')).toBe('ticked covered');
  // Another tree may have other folders in it, so it begins at the top.
  await press(t('selectionDialog.refreshButton'), dialog as never);
  // 'old' disappears because the refreshed tree is collapsed again, not because the folder is
  // missing.
  await waitFor(() => expect(dialog.queryByText('old')).toBeNull());
  await user.click(await box('notes'));
  await press(t('selectionDialog.saveButton'), dialog as never);
  // 'gone' has dropped out of the folders. The count is 3: two documents in 'contracts' and one in
  // 'notes'.
  expect(vi.mocked(window.torvan.scopeGroup.updateGroup).mock.lastCall?.[0]).toMatchObject({
    id: 1,
    name: 'Contracts',
    selectedTargets: { folders: ['contracts', 'notes'] },
    selectedDocumentCount: 3,
  });
});

test('what is being chosen stays when documents turn up in the empty group meanwhile', async () => {
  const { user, press } = await showGroups();
  await press(/^Notes/);
  await press(t('promptOverlay.editScopeButton'));
  const name = await screen.findByRole<HTMLInputElement>('textbox', {
    name: t('selectionDialog.groupNameLabel'),
  });
  await user.type(name, ' of May');
  // Raises the count from 0 to 5 from outside, which removes the reason for the cover while the
  // dialog is open.
  act(() => replaceScopeGroup(groupOf(2, 'Notes', ['notes'], 5)));
  expect(screen.queryByText(t('promptOverlay.emptyActiveGroup.title'))).toBeNull();
  // Being still connected proves that the same field survived, and that it wasn't mounted anew
  // with the old name.
  expect([name.isConnected, name.value]).toEqual([true, 'Notes of May']);
});

test('a new group is the active one, unless documents are on their way', async () => {
  const { user, press } = await showGroups();
  // While busy, the new group is listed but 1 stays active. In the second round, 3 takes over.
  for (const [isBusy, expected] of [
    [true, 1],
    [false, 3],
  ] as const) {
    setBusy(window.torvan.docSync, isBusy);
    await press(t('addButton'));
    const folder = t('selectionDialog.selectFolder', { name: 'papers' });
    await user.click(await screen.findByRole('checkbox', { name: folder }));
    // A click beside the dialog loses nothing.
    fireEvent.mouseDown(document.body);
    await press(t('selectionDialog.createButton'));
    const asked = vi.mocked(window.torvan.docSync.getBusyState).mock;
    // The calls add up over both rounds, so one is expected after the first and two after the
    // second.
    await waitFor(() => expect(asked.calls).toHaveLength(isBusy ? 1 : 2));
    // Waits for the answer itself, so that `create` has gone on past its question before the
    // active id is compared.
    await act(async () => asked.results.at(-1)?.value);
    expect(activeId()).toBe(expected);
    // The fake always answers with id 3, so the group has to go before the next round adds another
    // with that id.
    pageStore.set(scopeGroupListAtom, (groups) => groups.filter(({ id }) => id !== 3));
  }
});

test('a group that could not be stored is not listed, and its user hears why', async () => {
  vi.spyOn(toast, 'error');
  vi.mocked(window.torvan.scopeGroup.createGroup).mockResolvedValue({ ok: false, error: 'The disk is full' });
  // Called directly, because the outcome lies in the action and not in the dialog.
  await scopeGroupActions.create({ name: 'Plans', selectedFolderPaths: ['notes'], selectedDocumentCount: 1 });
  expect(toast.error).toHaveBeenCalledWith('The disk is full');
  expect(pageStore.get(scopeGroupListAtom).map(({ name }) => name)).toEqual(['Contracts', 'Notes']);
});

test('a listing that failed can be tried again, one that is late counts for nothing', async () => {
  const { scopeGroup } = window.torvan;
  const { promise, resolve } = Promise.withResolvers<{ ok: true; data: { entries: FileTreeEntry[] } }>();
  // The first listing fails and the second, from the retry, stays open until the test resolves it.
  // Later ones get the usual answer.
  vi.mocked(scopeGroup.loadScopeSelectionFileEntries)
    .mockResolvedValueOnce({ ok: false, error: 'no disk' })
    .mockReturnValueOnce(promise);
  const { press } = await showGroups();
  await press(t('addButton'));
  await screen.findByText(t('selectionDialog.loadFailed'));
  await press(i18next.t('retry'));
  // The retry asks for a fresh listing.
  expect(scopeGroup.loadScopeSelectionFileEntries).toHaveBeenLastCalledWith('/papers', {
    forceRefresh: true,
  });
  // Changes the folder while the retry is still waiting, which makes its answer outdated.
  act(() => pageStore.set(projectPathAtom, '/other'));
  await screen.findByText('other');
  // Answers for '/papers' although '/other' is shown by now, so 'late' must not appear.
  resolve({ ok: true, data: { entries: [{ path: 'late', isFolder: true }] } });
  await promise;
  expect(screen.queryByText('late')).toBeNull();
});

test('another project has other groups', async () => {
  await showGroups();
  const { promise, resolve } = Promise.withResolvers<{ ok: true; data: ScopeGroupRecord[] }>();
  // Set after the first load, so the open promise goes to project 8 and the finished one to
  // project 9.
  vi.mocked(window.torvan.scopeGroup.listGroups)
    .mockReturnValueOnce(promise)
    .mockResolvedValueOnce({ ok: true, data: [groupOf(5, 'Plans', ['.'])] });
  act(() => pageStore.set(projectIdAtom, 8));
  act(() => pageStore.set(projectIdAtom, 9));
  await screen.findByRole('button', { name: /^Plans/ });
  // The answer for 8 arrives when 9 is open and has to be ignored.
  resolve({ ok: true, data: [groupOf(4, 'Late', ['.'])] });
  await promise;
  // The id of the other project's active group is none of these.
  expect([pageStore.get(scopeGroupListAtom).map(({ id }) => id), activeId()]).toEqual([[5], null]);
});

test('the group mode belongs to one folder, and what was switched on for all stays on where a group is chosen', async () => {
  const isOn = () => pageStore.get(scopeGroupModeEnabledAtom);
  expect(isOn()).toBe(true);
  // Nothing was stored for project 8, so the mode is off there although it is on for 7.
  pageStore.set(projectIdAtom, 8);
  expect(isOn()).toBe(false);

  // The key without a project id is the switch that applied to all.
  localStorage.setItem('scopeGroup.isEnabled', 'true');
  const { listGroups, getActiveGroupId } = window.torvan.scopeGroup;
  const open = async (projectId: number, activeId: number | null) => {
    const data = [{ ...groupOf(5, 'Plans', ['plans']), projectId }];
    vi.mocked(listGroups).mockResolvedValue({ ok: true, data });
    vi.mocked(getActiveGroupId).mockResolvedValue({ ok: true, data: activeId });
    pageStore.set(projectIdAtom, projectId);
    // Until the groups are known, no document may leave the folder that its user did not choose.
    expect(isOn()).toBe(true);
    // The project's own key appears once the groups and the active id have been loaded, so it
    // marks the end of settling.
    await waitFor(() => expect(localStorage.getItem(`scopeGroup.isEnabled:${projectId}`)).not.toBeNull());
  };
  // Group 5 is in the list and active, so the mode stays on.
  await open(9, 5);
  expect(isOn()).toBe(true);
  // Without an active group, the same former switch ends as off for this project.
  await open(10, null);
  expect(isOn()).toBe(false);
});
