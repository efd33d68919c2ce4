// @vitest-environment jsdom
import { act, fireEvent, render, screen } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';
import {
  invalidFilesAtom,
  isLocalSyncingAtom,
  isServiceAwayAtom,
  jobFailuresAtom,
  localJobProgressAtom,
  md5ToDocumentAtom,
  pathToMd5Atom,
  syncablePathsAtom,
  totalFileCountAtom,
} from '#renderer/features/project/documents.ts';
import { projectIdAtom } from '#renderer/features/project/project.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { openTestPage } from '#renderer/shared/testing/open-test-page.ts';
import { setProcessingNotificationSetting } from '../documents/notification-setting.ts';
import { DocumentProcessingStatus, isProcessingCardExpandedAtom } from './document-processing-status.tsx';

// Tests share one pageStore, so the atoms the status is drawn from go back to a known start: one
// syncable path 'a', already hashed to 'h', with no failures and the service in reach. The
// document behind that hash is left to each test, which sets it through show() or directly.
beforeEach(async () => {
  vi.useFakeTimers();
  await openTestPage('en');
  localStorage.clear();
  setProcessingNotificationSetting('always');
  pageStore.set(isProcessingCardExpandedAtom, false);
  pageStore.set(totalFileCountAtom, 1);
  pageStore.set(syncablePathsAtom, new Set(['a']));
  pageStore.set(invalidFilesAtom, null);
  pageStore.set(pathToMd5Atom, new Map([['a', 'h']]));
  pageStore.set(localJobProgressAtom, new Map());
  pageStore.set(isServiceAwayAtom, false);
  pageStore.set(jobFailuresAtom, new Map());
  // Vitest runs a function returned from beforeEach after the test, so the real clock comes back
  // even when a test fails.
  return () => vi.useRealTimers();
});

/**
 * Advancing by 0 is useful too: the async variant lets pending promises settle, and act makes
 * React apply what follows, effects included. Most assertions need that before they look at the
 * page.
 */
const wait = (milliseconds: number) => act(() => vi.advanceTimersByTimeAsync(milliseconds));
/**
 * Replaces the whole map with one document under 'h', the hash that path 'a' has from the setup. A
 * test that changes pathToMd5Atom therefore also changes whether this document is matched to a
 * file.
 */
async function show(status: 'PROCESSING' | 'COMPLETED') {
  pageStore.set(md5ToDocumentAtom, new Map([['h', { documentId: 1, md5Hash: 'h', status }]]));
  await wait(0);
}
/**
 * The one-line summary renders no progressbar, so finding one means that the full card is drawn.
 */
const isOpen = () => screen.queryByRole('progressbar') !== null;

test('the card is open while documents are processed, and a little longer', async () => {
  await show('COMPLETED');
  render(<DocumentProcessingStatus />);
  // Longer than the collapse delay of 3000 ms, to show that a folder found complete at the start
  // does not open the card at all.
  await wait(5000);
  expect(isOpen()).toBe(false);
  await show('PROCESSING');
  expect(isOpen()).toBe(true);
  await show('COMPLETED');
  // 2900 ms is just short of the 3000 ms delay, so the timer is still pending when processing
  // starts again. Were it not cleared, it would close the card 100 ms into the 5000 ms wait that
  // follows.
  await wait(2900);
  await show('PROCESSING');
  await wait(5000);
  expect(isOpen()).toBe(true);
  await show('COMPLETED');
  // The delay counts from the latest completion, so a full 3000 ms is needed here again.
  await wait(3000);
  expect(isOpen()).toBe(false);
});

test('nothing is said to be done or missing before it is known', async () => {
  // A null map means that no hashes are known yet, unlike an empty one. The completed document
  // then must not lead to any figures, and the line for a running local sync shows instead.
  pageStore.set(pathToMd5Atom, null);
  pageStore.set(isLocalSyncingAtom, true);
  await show('COMPLETED');
  render(<DocumentProcessingStatus />);
  await wait(0);
  expect(screen.getByRole('status').textContent).toBe('Checking files...');
});

test('a folder that is opened again is checked, not processed', async () => {
  const documents = ['h', 'i', 'j'].map((md5Hash, documentId) => {
    return [md5Hash, { documentId, md5Hash, status: 'COMPLETED' as const }] as const;
  });
  // Three paths are to be synced, but the setup has hashed only 'a'. Although the service already
  // reports all three documents as completed, the incomplete hashes must still read as checking.
  pageStore.set(syncablePathsAtom, new Set(['a', 'b', 'c']));
  pageStore.set(md5ToDocumentAtom, new Map(documents));
  pageStore.set(isLocalSyncingAtom, true);
  render(<DocumentProcessingStatus />);
  await wait(0);
  expect(screen.getByRole('status').textContent).toBe('Checking files...');
  const hashes = [
    ['a', 'h'],
    ['b', 'i'],
    ['c', 'j'],
  ] as const;
  pageStore.set(pathToMd5Atom, new Map(hashes));
  await wait(0);
  // With every path hashed to a completed document there are figures at last, and the collapsed
  // summary is the one button on the page; getByRole would throw if there were several.
  expect(screen.getByRole('button').textContent).toContain('Done 3');
  // From now on a new file is one that has to be read.
  pageStore.set(pathToMd5Atom, new Map(hashes.slice(1)));
  await wait(0);
  expect(screen.getByRole('status').textContent).toBe('Processing documents...');
});

test('what waits for the service is not said to be processed, and a press asks whether it is back', async () => {
  // PausedNote returns without a request while the project id is null, so a press needs an open
  // project to have an effect.
  pageStore.set(projectIdAtom, 7);
  await show('PROCESSING');
  pageStore.set(isServiceAwayAtom, true);
  render(<DocumentProcessingStatus />);
  await wait(0);
  expect(screen.getByRole('status').textContent).toBe('Processing paused');
  fireEvent.click(screen.getByRole('button', { name: 'Retry' }));
  expect(window.torvan.docSync.requestDocumentRefresh).toHaveBeenCalledWith(7);
  fireEvent.click(screen.getByRole('button', { name: 'Collapse' }));
  // The text query looks at the span's own text, which leaves out the number in its <b>;
  // textContent then takes in both. Here the summary has turned "processing" into "waiting"
  // because the service is away while work remains.
  expect(screen.getByText('Waiting').textContent).toBe('Waiting 1');

  // Without documents there are no figures, so the status falls back to PausedCard, even though
  // the card was collapsed a moment ago.
  pageStore.set(md5ToDocumentAtom, null);
  await wait(0);
  expect(screen.getByRole('status').textContent).toBe('Processing paused');
});

test('what questions do not cover can be read file by file, with the reason', async () => {
  // jsdom does no layout and reports a height of 0, which leaves a virtualized list no room for
  // rows. 320 is the greatest height that the list takes in the popover.
  vi.spyOn(Element.prototype, 'clientHeight', 'get').mockReturnValue(320);
  // The failure is keyed by path, and it must count although the document of 'a' is set to
  // COMPLETED below.
  pageStore.set(jobFailuresAtom, new Map([['a', { errorKey: 'ServerStorageInsufficient' }]]));
  pageStore.set(syncablePathsAtom, new Set(['a']));
  pageStore.set(invalidFilesAtom, [{ filePath: 'b', errorKey: 'EmptyFile', errorParams: {} }]);
  pageStore.set(isProcessingCardExpandedAtom, true);
  await show('COMPLETED');
  render(<DocumentProcessingStatus />);
  await wait(0);
  // getByRole demands exactly one list item. That holds because a lone group is listed without a
  // heading line, and it also shows that the second list has taken the place of the first.
  const open = async (name: RegExp) => {
    fireEvent.click(screen.getByRole('button', { name }));
    await wait(0);
    return screen.getByRole('listitem').textContent;
  };
  expect(await open(/^Not processed/)).toMatch(/^a.*enough storage space/);
  expect(await open(/^Unsupported formats/)).toMatch(/^b.*Empty file/);
});

test('that a notice will come is said until its user has read it', async () => {
  const notice = () => screen.queryByText("We'll let you know when processing is done");
  await show('PROCESSING');
  // Has to come before the render, since the notice loads the setting only once, when it mounts.
  setProcessingNotificationSetting('off');
  const first = render(<DocumentProcessingStatus />);
  await wait(0);
  expect(notice()).toBeNull();
  // A fresh mount is needed for the changed setting to be read. Being kept closed by 'off' did not
  // count as having read the notice, so the next mount can still show it.
  first.unmount();

  setProcessingNotificationSetting('always');
  const openSettings = vi.fn();
  const second = render(<DocumentProcessingStatus onOpenNotificationSettings={openSettings} />);
  await wait(0);
  // Escape is no way to dismiss the notice; only its own buttons are.
  fireEvent.keyDown(document, { key: 'Escape' });
  expect(notice()).not.toBeNull();
  fireEvent.click(screen.getByText('Notification settings'));
  expect(openSettings).toHaveBeenCalledOnce();
  expect(notice()).toBeNull();
  second.unmount();
  // The setting is still 'always' and the component's state is new, so what keeps the notice away
  // now is the stored mark that it was shown.
  render(<DocumentProcessingStatus />);
  await wait(0);
  expect(notice()).toBeNull();
});
