import { toast } from 'sonner';
import { beforeEach, expect, test, vi } from 'vitest';
import {
  activePanelAtom,
  asType,
  clearPanels,
  filePanel,
  openPanel,
  panelMapAtom,
} from '#renderer/features/panels/panels.ts';
import { md5ToDocumentAtom, pathToMd5Atom, syncablePathsAtom } from '#renderer/features/project/documents.ts';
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

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  vi.spyOn(toast, 'error').mockImplementation(() => '');
  highlighter = new DocumentHighlighter();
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

test('a reference opens its document at the passage, and is highlighted while that is shown', async () => {
  const stop = watchActivePanelHighlight();
  const opening = openReference(highlighter, refer({}, '3'));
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

test('of several files with the cited content, the open one is used', () => {
  openPanel(filePanel('copy.pdf'));
  void openReference(highlighter, refer());
  expect([...pageStore.get(panelMapAtom).keys()]).toEqual(['copy.pdf']);
});

test('a document that was moved is opened at its new path', () => {
  pageStore.set(syncablePathsAtom, new Set(['copy.pdf']));
  void openReference(highlighter, refer());
  expect(shown()?.id).toBe('copy.pdf');
});

test.each([
  ['deleted', 2],
  ['changed', 9],
])('if the document was %s, the stored passage is shown', async (_how, document_id) => {
  pageStore.set(syncablePathsAtom, new Set(['copy.pdf']));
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

test('an error is shown if the passage can’t be shown', async () => {
  const opening = openReference(highlighter, refer());
  shown()?.navigation?.settle(new Error('unreadable'));
  await opening;
  expect(toast.error).toHaveBeenCalledTimes(1);
});

test('references to pictures open without a quoted text, others don’t', () => {
  void openReference(highlighter, refer({ highlight_quotes: [] }));
  expect(shown()).toBeUndefined();
  void openReference(highlighter, refer({ document_id: 2, highlight_quotes: [] }));
  expect(shown()?.id).toBe('scan.PNG');
});

test('opening another reference or closing the document cancels the previous one without an error', async () => {
  const first = openReference(highlighter, refer());
  const signal = shown()?.navigation?.signal;
  const second = openReference(highlighter, refer({ document_id: 2 }, '2'));
  await first;
  expect(signal?.aborted).toBe(true);
  shown()?.navigation?.attach()();
  await second;
  expect(toast.error).not.toHaveBeenCalled();
});
