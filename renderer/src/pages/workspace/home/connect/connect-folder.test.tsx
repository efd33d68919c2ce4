// @vitest-environment jsdom
import { fireEvent, render, screen, waitFor } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import i18next from 'i18next';
import { toast } from 'sonner';
import { beforeEach, expect, test, vi } from 'vitest';
import { projectPathAtom } from '#renderer/features/project/project.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { openTestPage } from '#renderer/shared/testing/open-test-page.ts';
import { NoProjectHome } from '../no-project-home.tsx';

/**
 * The cast satisfies the typed keys; the key in use is built at run time.
 */
const textOf = (key: string) => i18next.t(`content:mainContent.${key}` as 'content:mainContent.addFiles');
const openedFolder = () => pageStore.get(projectPathAtom);

// The page store outlives a single test, so the project is closed again before each one.
beforeEach(async () => {
  await openTestPage();
  pageStore.set(projectPathAtom, null);
  vi.spyOn(toast, 'error');
  // What lies on the disk, by the name of the dropped file object.
  vi.stubGlobal('files', {
    getPath: ({ name }: File) => (name === 'from a web page' ? '' : `/dropped/${name}`),
  });
  // The ending of the name picks the answer: a failed call, a file, an unsupported entry or a
  // valid folder.
  vi.mocked(window.torvan.project.validateDroppedFolderPath).mockImplementation(async (path) => {
    if (path.endsWith('broken')) return { ok: false, error: '' };
    if (path.endsWith('.pdf')) return { ok: true, data: { valid: false, reason: 'notFolder' } };
    if (path.endsWith('link')) return { ok: true, data: { valid: false, reason: 'unsupportedOrPermission' } };
    // The returned path differs from the dropped one, '/dropped/papers' becoming
    // '/checked/papers', which proves that the checked path is the one opened.
    return { ok: true, data: { valid: true, folderPath: path.replace('dropped', 'checked') } };
  });
});

/**
 * Fires one drag event on the zone or on an element within it. An empty list of names stands for
 * dragged text.
 */
function drag(type: 'dragEnter' | 'dragOver' | 'dragLeave' | 'drop', names: string[], target?: Element) {
  const zone = document.querySelector('[data-ui="folder-drop-zone.root"]') as HTMLElement;
  const files = names.map((name) => new File([], name));
  const dataTransfer = { types: names.length > 0 ? ['Files'] : ['text/plain'], files };
  // fireEvent returns false when the default was prevented, which means the zone took the event.
  const isTaken = !fireEvent[type](target ?? zone, { dataTransfer });
  return { isTaken, isMarked: zone.hasAttribute('data-over') };
}

test.each([
  [['papers'], '/checked/papers', undefined],
  [['papers', 'plans'], null, 'folderDropMultiple'],
  [['notes.pdf'], null, 'folderDropFilesOnly'],
  [['link'], null, 'folderDropUnsupported'],
  [['from a web page'], null, 'folderDropUnsupported'],
  [['broken'], null, 'folderDropUnsupported'],
])('dropping %j opens %j', async (names, folder, refusal) => {
  render(<NoProjectHome />);
  // Even a drop that is refused later is taken, as the check runs after the event.
  expect(drag('drop', names).isTaken).toBe(true);
  await waitFor(() =>
    expect([openedFolder(), vi.mocked(toast.error).mock.lastCall?.[0]]).toEqual([
      folder,
      refusal && textOf(refusal),
    ]),
  );
});

test('the zone is marked until the files have left it and all that is in it', () => {
  render(<NoProjectHome />);
  const button = screen.getByRole('button', { name: textOf('selectFolderFromComputer') });
  // The depth goes 1 on entering the zone, 2 on entering the button, 1 on leaving the zone, 0 on
  // leaving the button. The mark goes out with the last step.
  expect(drag('dragEnter', ['papers']).isMarked).toBe(true);
  drag('dragEnter', ['papers'], button);
  expect(drag('dragLeave', ['papers']).isMarked).toBe(true);
  expect(drag('dragLeave', ['papers'], button).isMarked).toBe(false);
  // Text is neither taken nor marked.
  expect(drag('dragOver', [])).toEqual({ isTaken: false, isMarked: false });
});

test('a new folder is named, placed and opened', async () => {
  // Turns off user-event's check of the pointer-events style before each click.
  const user = userEvent.setup({ pointerEventsCheck: 0 });
  const { project, app } = window.torvan;
  vi.mocked(project.getDefaultNewFolderParentPath).mockResolvedValue({ ok: true, data: '/desktop' });
  vi.mocked(app.openNewFolderParentSelectDialog).mockResolvedValue({ ok: true, data: '/elsewhere' });
  // The first attempt fails and the second succeeds, in this order.
  vi.mocked(project.createNewFolderProject)
    .mockResolvedValueOnce({ ok: false, error: 'There is one already' })
    .mockResolvedValueOnce({ ok: true, data: { folderPath: '/elsewhere/Plans' } });
  render(<NoProjectHome />);
  await user.click(screen.getByRole('button', { name: textOf('startWithNewFolder') }));
  const name = await screen.findByRole('textbox');
  expect([document.activeElement, (name as HTMLInputElement).value]).toEqual([
    name,
    textOf('defaultNewFolderName'),
  ]);
  await screen.findByText('/desktop');
  // Takes '/elsewhere' in place of the default; the cursor must not leave the name field.
  await user.click(screen.getByRole('button', { name: textOf('changeFolderLocation') }));
  expect(document.activeElement).toBe(name);

  const said = () => vi.mocked(toast.error).mock.lastCall?.[0];
  // Blanks are trimmed to nothing, '..' ends in a period and 'a:b' holds a colon. The first counts
  // as missing, the others as invalid.
  for (const [typed, answer] of [
    ['  ', textOf('folderNameRequired')],
    ['..', textOf('folderNameInvalid')],
    ['a:b', textOf('folderNameInvalid')],
  ]) {
    await user.clear(name);
    await user.type(name, `${typed}{Enter}`);
    expect(said()).toBe(answer);
  }
  // None of the three names may reach the main process.
  expect(project.createNewFolderProject).not.toHaveBeenCalled();

  await user.clear(name);
  await user.type(name, ' Plans {Enter}');
  await waitFor(() => expect(said()).toBe('There is one already'));
  expect(openedFolder()).toBeNull();
  // The dialog stayed open with the name still in it, so Enter alone tries again.
  await user.type(name, '{Enter}');
  await waitFor(() => expect(openedFolder()).toBe('/elsewhere/Plans'));
  // The name is sent as typed, blanks included; trimming serves the check alone.
  expect(project.createNewFolderProject).toHaveBeenCalledWith('/elsewhere', ' Plans ');
  expect(screen.queryByRole('dialog')).toBeNull();
});
