import { setImmediate } from 'node:timers/promises';
import { toast } from 'sonner';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import {
  activePanelAtom,
  asType,
  clearPanels,
  filePanel,
  findPaneByPanelId,
  openPanel,
  openPanelInPane,
  panelMapAtom,
} from '#renderer/features/panels/panels.ts';
import { md5ToDocumentAtom, pathToMd5Atom, syncablePathsAtom } from '#renderer/features/project/documents.ts';
import { projectIdAtom, projectPathAtom } from '#renderer/features/project/project.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import type { Citation } from '#shared/service-api/conversations.ts';
import { DocumentHighlighter, watchActivePanelHighlight } from './document-highlighter.ts';
import { openReference, shownReferenceAtom } from './open-reference.ts';

const citation: Citation = {
  ref_id: 'r1',
  chunk_id: 'c',
  document_id: 1,
  page_number: 2,
  highlight_strategy: 'page_text',
  highlight_quotes: ['six months'],
  highlight_regions: [],
};
const refer = (changes: Partial<Citation> = {}, number = '1') => ({
  conversationId: '7',
  citation: { ...citation, ...changes },
  number,
});
let highlighter: DocumentHighlighter;
/** Files that have changed since the last scan, or went. */
let changed: string[];

beforeEach(() => {
  vi.spyOn(toast, 'error').mockImplementation(() => '');
  highlighter = new DocumentHighlighter();
  changed = [];
  const hasContent = async (_project: number, path: string) => ({ ok: true, data: !changed.includes(path) });
  vi.stubGlobal('window', { torvan: { docSync: { hasContent } } });
  pageStore.set(projectIdAtom, 1);
  clearPanels();
  const documents = ['pdf', 'png'].map((name, i) => [
    name,
    { documentId: i + 1, md5Hash: name, status: 'COMPLETED' as const },
  ]) as [string, { documentId: number; md5Hash: string; status: 'COMPLETED' }][];
  pageStore.set(md5ToDocumentAtom, new Map(documents));
  pageStore.set(
    pathToMd5Atom,
    new Map([
      ['a.pdf', 'pdf'],
      ['copy.pdf', 'pdf'],
      ['scan.PNG', 'png'],
    ]),
  );
  pageStore.set(syncablePathsAtom, new Set(['a.pdf', 'copy.pdf', 'scan.PNG']));
});

const shown = () => asType('file', pageStore.get(activePanelAtom));
const untilShown = (number: string) => vi.waitFor(() => expect(shown()?.citation?.number).toBe(number));

test('a reference opens its document at the passage, and is highlighted while that is shown', async () => {
  const stop = watchActivePanelHighlight();
  const opening = openReference(highlighter, refer({}, '3'));
  await untilShown('3');
  expect(shown()).toMatchObject({
    id: 'a.pdf',
    citation: { documentId: 1, number: '3', pageNumber: 2, quotes: ['six months'] },
  });
  expect(pageStore.get(shownReferenceAtom)).toBe('r1');
  shown()?.navigation?.settle();
  await opening;
  expect(toast.error).not.toHaveBeenCalled();
  openPanel(filePanel('b.txt'));
  expect(pageStore.get(shownReferenceAtom)).toBeNull();
  expect(asType('file', pageStore.get(panelMapAtom).get('a.pdf'))?.citation).toBeUndefined();
  stop();
});

test('of several files with the cited content, the open one is used', async () => {
  openPanel(filePanel('copy.pdf'));
  void openReference(highlighter, refer());
  await untilShown('1');
  expect([...pageStore.get(panelMapAtom).keys()]).toEqual(['copy.pdf']);
});

test('a document that stands beside another one stays there', async () => {
  openPanel(filePanel('b.txt'));
  openPanelInPane({ panel: filePanel('a.pdf'), targetPane: 'sub' });
  void openReference(highlighter, refer());
  await untilShown('1');
  expect(findPaneByPanelId('a.pdf')).toBe('sub');
});

test.each([
  ['moved', () => pageStore.set(syncablePathsAtom, new Set(['copy.pdf']))],
  ['edited a moment ago, but has a copy', () => changed.push('a.pdf')],
])('a document that was %s is opened at its other path', async (_how, change) => {
  change();
  void openReference(highlighter, refer());
  await untilShown('1');
  expect(shown()?.id).toBe('copy.pdf');
});

test.each([
  ['deleted', 2, ['copy.pdf']],
  ['changed', 9, ['copy.pdf']],
  ['changed a moment ago', 2, ['scan.PNG']],
])('if the document was %s, the stored passage is shown', async (_how, document_id, paths) => {
  pageStore.set(syncablePathsAtom, new Set(paths));
  changed = ['scan.PNG'];
  await openReference(highlighter, refer({ document_id }, '4'));
  expect(pageStore.get(activePanelAtom)).toMatchObject({
    type: 'evidence',
    conversationId: '7',
    citation: { document_id },
    number: '4',
  });
  expect(pageStore.get(shownReferenceAtom)).toBe('r1');
  expect(toast.error).not.toHaveBeenCalled();
});

test('the stored passage is shown also if it takes long to see that the document was changed', async () => {
  onTestFinished(() => void vi.useRealTimers());
  vi.useFakeTimers();
  const hasContent = () => new Promise((resolve) => setTimeout(resolve, 2500, { ok: true, data: false }));
  vi.stubGlobal('window', { torvan: { docSync: { hasContent } } });
  void openReference(highlighter, refer({ document_id: 2 }));
  await vi.advanceTimersByTimeAsync(3000);
  expect(pageStore.get(activePanelAtom)?.type).toBe('evidence');
});

test('in a page that has just been loaded, a reference waits for what is known of the folder', async () => {
  const documents = pageStore.get(md5ToDocumentAtom);
  pageStore.set(projectPathAtom, '/documents');
  pageStore.set(projectIdAtom, null);
  pageStore.set(md5ToDocumentAtom, null);
  onTestFinished(() => pageStore.set(projectPathAtom, null));
  void openReference(highlighter, refer());
  pageStore.set(projectIdAtom, 1);
  await setImmediate();
  expect(pageStore.get(activePanelAtom)).toBeNull();
  pageStore.set(md5ToDocumentAtom, documents);
  await untilShown('1');
});

test('an error is shown if the passage can’t be shown', async () => {
  const opening = openReference(highlighter, refer());
  await untilShown('1');
  shown()?.navigation?.settle(new Error('unreadable'));
  await opening;
  expect(toast.error).toHaveBeenCalledTimes(1);
});

test('references to pictures open without a quoted text, others don’t', async () => {
  await openReference(highlighter, refer({ highlight_quotes: [] }));
  expect(shown()).toBeUndefined();
  void openReference(highlighter, refer({ document_id: 2, highlight_quotes: [] }));
  await untilShown('1');
  expect(shown()?.id).toBe('scan.PNG');
});

test('opening another reference or closing the document cancels the previous one without an error', async () => {
  const first = openReference(highlighter, refer());
  await untilShown('1');
  const signal = shown()?.navigation?.signal;
  const second = openReference(highlighter, refer({ document_id: 2 }, '2'));
  await first;
  await untilShown('2');
  expect(signal?.aborted).toBe(true);
  shown()?.navigation?.attach()();
  await second;
  expect(toast.error).not.toHaveBeenCalled();
});

test('of two references that are clicked in a row, the last one shows, however long the first takes', async () => {
  const { promise: looked, resolve } = Promise.withResolvers<void>();
  const hasContent = async (_project: number, path: string) => {
    if (path === 'a.pdf') await looked;
    return { ok: true, data: true };
  };
  vi.stubGlobal('window', { torvan: { docSync: { hasContent } } });
  const first = openReference(highlighter, refer({}, '1'));
  void openReference(highlighter, refer({ document_id: 2 }, '2'));
  await untilShown('2');
  resolve();
  await first;
  expect(shown()?.citation?.number).toBe('2');
});
