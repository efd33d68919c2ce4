// @vitest-environment jsdom
import { render, screen, waitFor, within } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import i18next from 'i18next';
import { beforeEach, expect, test, vi } from 'vitest';
import { projectIdAtom, projectPathAtom } from '#renderer/features/project/project.ts';
import { QueryProvider } from '#renderer/shared/account/query-client.tsx';
import { pageStore } from '#renderer/shared/page-store.ts';
import { openTestPage } from '#renderer/shared/testing/open-test-page.ts';
import { ScopeSelectionDialog } from '../scope-selection-dialog.tsx';

// vi.hoisted runs before the imports are evaluated, so a module that reads the global platform
// while it loads already finds darwin.
vi.hoisted(() => vi.stubGlobal('platform', 'darwin'));

/**
 * Each answer carries this one hash. Which documents it leads to is decided by the findPaths mock,
 * not by its digits.
 */
const HASH = '0'.repeat(32);
/**
 * The cast to one known key satisfies the typed lookup for a key that is put together here; at run
 * time the real key is looked up.
 */
const t = (key: string, values = {}) =>
  i18next.t(`common:scopeGroup.selectionDialog.${key}` as 'common:scopeGroup.addButton', values);
const fetchStub = vi.fn<(url: string, init: RequestInit) => Promise<Response>>();
const onSubmit = vi.fn();

beforeEach(async () => {
  await openTestPage('en');
  // mockReset drops recorded calls as well as queued answers and returns the stub itself, so
  // lastCall can't come from an earlier test.
  vi.stubGlobal('fetch', fetchStub.mockReset());
  // jsdom lays nothing out and reports a height of 0; code that measures an element gets 400
  // instead.
  vi.spyOn(Element.prototype, 'clientHeight', 'get').mockReturnValue(400);
  // Noon UTC is still May 3 in nearly every time zone, which the date text expected below relies
  // on.
  const entries = ['contracts/a.pdf', 'contracts/old/b.pdf', 'notes/c.md'].map((path) => ({
    path,
    isFolder: false,
    modifiedAt: Date.UTC(2026, 4, 3, 12),
  }));
  const { scopeGroup, docSync } = window.torvan;
  vi.mocked(scopeGroup.loadScopeSelectionFileEntries).mockResolvedValue({ ok: true, data: { entries } });
  // Unless a test says otherwise, a search leads to this one document, so notes is found by its
  // content and contracts only by its name.
  vi.mocked(docSync.findPaths).mockResolvedValue({ ok: true, data: ['notes/c.md'] });
  pageStore.set(projectPathAtom, '/papers');
  pageStore.set(projectIdAtom, 7);
});

/**
 * Each inner array holds the forms of one sought word. With no words, only found documents can
 * speak for a folder; unread above 0 brings up the hint about indexing.
 */
const answer = (words: string[][], unread = 0) => Response.json({ md5_hashes: [HASH], words, unread });

async function openDialog() {
  const user = userEvent.setup({ pointerEventsCheck: 0 });
  render(<ScopeSelectionDialog onSubmit={onSubmit} onClose={() => {}} />, { wrapper: QueryProvider });
  // Waits until the tree is loaded, since folders can't be rated without it.
  await screen.findByText(t('treeTitle'));
  const field = (label: string) => screen.getByRole<HTMLInputElement>('textbox', { name: t(label) });
  // Looks inside the list only, because the tree has checkboxes for the same folders.
  const findRecommended = async (name: RegExp) =>
    within(await screen.findByRole('list')).findByRole<HTMLInputElement>('checkbox', { name });
  return { user, field, findRecommended };
}

test('what the group is called finds folders, which are ticked where they stand', async () => {
  fetchStub.mockResolvedValue(answer([['contracts']], 2));
  const { user, field, findRecommended } = await openDialog();
  await user.type(field('groupNameLabel'), 'Contracts');
  await user.click(screen.getByRole('button', { name: t('recommendation.button') }));
  // The search field was left empty, so the group name was sought and then written into the field.
  expect(field('searchLabel').value).toBe('Contracts');
  expect(JSON.parse(`${fetchStub.mock.lastCall?.[1].body}`)).toEqual({ about: 'Contracts' });
  expect(window.torvan.docSync.findPaths).toHaveBeenCalledWith(7, [HASH]);

  // The count takes in nested folders: a.pdf and old/b.pdf make 2. The reason is the name, as the
  // only found document lies in notes.
  await user.click(await findRecommended(/^contracts.*2 documents.*by its name.*May 3, 2026/));
  const inTree = (name: string) =>
    screen.getByRole<HTMLInputElement>('checkbox', { name: t('selectFolder', { name }) });
  // The tick was set in the list and is read in the tree: both draw on one selection.
  expect(inTree('contracts').checked).toBe(true);
  expect(screen.getByText(t('recommendation.indexing'))).toBeTruthy();
  // Covered by the whole, a folder can't be ticked apart.
  await user.click(inTree('papers'));
  expect(await findRecommended(/^notes.*1 document.*from c\.md/)).toMatchObject({
    checked: true,
    disabled: true,
  });
  await user.click(inTree('papers'));
  // Ticking the whole project and unticking it leaves nothing of the earlier tick on contracts, so
  // notes ends up as the only selected folder.
  await user.click(await findRecommended(/^notes/));
  await user.click(screen.getByRole('button', { name: t('createButton') }));
  expect(onSubmit.mock.lastCall?.[0]).toMatchObject({
    selectedFolderPaths: ['notes'],
    selectedDocumentCount: 1,
  });
});

test('earlier folders stay until others are found, also while the service takes its time', async () => {
  fetchStub.mockResolvedValueOnce(answer([]));
  const { user, field, findRecommended } = await openDialog();
  await user.type(field('searchLabel'), 'minutes{Enter}');
  await findRecommended(/^notes/);
  const later = Promise.withResolvers<Response>();
  // This answer is held back until later.resolve, which gives the test time to look at the dialog
  // in the middle of a search.
  fetchStub.mockReturnValueOnce(later.promise);
  vi.mocked(window.torvan.docSync.findPaths).mockResolvedValue({ ok: true, data: [] });
  // The text is added to what the field holds, giving "minutes of May". That is a new subject and
  // so a new query, not a repeat of the last one.
  await user.type(field('searchLabel'), ' of May{Enter}');
  await screen.findByText(t('recommendation.loading'));
  // The earlier folder can still be ticked during the search. The tick outlives the list, which is
  // why the create button is enabled at the end although no folder is recommended any more.
  await user.click(await findRecommended(/^notes/));
  later.resolve(answer([]));
  await screen.findByText(t('recommendation.empty'));
  expect(screen.queryByRole('list')).toBeNull();
  expect(screen.getByRole<HTMLButtonElement>('button', { name: t('createButton') }).disabled).toBe(false);
});

test('a search that failed can be tried again, and a service without it offers none', async () => {
  // A 500 counts as a failed search but leaves the search on offer, unlike the 404 further down.
  fetchStub.mockResolvedValueOnce(Response.json({}, { status: 500 }));
  const { user, field, findRecommended } = await openDialog();
  await user.type(field('searchLabel'), 'minutes{Enter}');
  await screen.findByText(t('recommendation.failed'));
  fetchStub.mockResolvedValueOnce(answer([]));
  // Enter alone submits the same text again, which has to start a new request even though the
  // subject is unchanged.
  await user.type(field('searchLabel'), '{Enter}');
  await findRecommended(/^notes/);

  fetchStub.mockResolvedValueOnce(Response.json({}, { status: 404 }));
  await user.type(field('searchLabel'), ' of May{Enter}');
  // The label belongs to the search section, so its absence shows that the whole section has gone
  // while the tree stays usable.
  await waitFor(() => expect(screen.queryByText(t('searchLabel'))).toBeNull());
  expect(screen.getByText(t('treeTitle'))).toBeTruthy();
});
