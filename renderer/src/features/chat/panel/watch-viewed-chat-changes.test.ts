import { expect, test } from 'vitest';
import { composers } from '#renderer/features/composer/composer.ts';
import { viewingChatIdAtom } from '#renderer/features/layout/viewing-chat.ts';
import { asType, filePanel, openPanel, panelMapAtom, updatePanel } from '#renderer/features/panels/panels.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { conversationActivityAtom, markCompleted } from '../run/conversation-activity.ts';
import { watchViewedChatChanges } from './watch-viewed-chat-changes.ts';

const { canvasContextAtom, setCanvasContext, fileContextAtom, setFileContext } = composers.chatWindow;
const view = (id: string | null) => pageStore.set(viewingChatIdAtom, id);

test('opening a conversation clears marks, the selection of other canvases and its sign for a new answer', () => {
  const stop = watchViewedChatChanges();
  openPanel(filePanel('a.pdf'));
  const citation = { key: '1', number: '1', documentId: 1, pageNumber: 1, quotes: [], regions: [] };
  updatePanel(filePanel('a.pdf'), { citation });
  setCanvasContext({ conversationId: '2', title: null, selectedContent: 'x' });
  markCompleted('2');
  markCompleted('3');

  view('2');
  expect(asType('file', pageStore.get(panelMapAtom).get('a.pdf'))?.citation).toBeUndefined();
  expect([...pageStore.get(conversationActivityAtom).keys()]).toEqual(['3']);
  expect(pageStore.get(canvasContextAtom)).not.toBeNull();
  view(null);
  expect(pageStore.get(canvasContextAtom)).toBeNull();

  view('2');
  setFileContext({ conversationId: '2', target: { artifact_id: 1, label: 'a.xlsx' }, selectedContent: '' });
  expect(pageStore.get(fileContextAtom)).not.toBeNull();
  view('3');
  expect(pageStore.get(fileContextAtom)).toBeNull();
  stop();
});
