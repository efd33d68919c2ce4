// @vitest-environment jsdom
import '#renderer/shared/testing/clean-dom.ts';
import { act, fireEvent, render, renderHook, screen } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';
import { type AttachedImage, composers } from '#renderer/features/composer/composer.ts';
import { viewingChatIdAtom } from '#renderer/features/layout/viewing-chat.ts';
import { filePanel, openPanel } from '#renderer/features/panels/panels.ts';
import { md5ToDocumentAtom, pathToMd5Atom } from '#renderer/features/project/documents.ts';
import { QueryProvider, queryClient } from '#renderer/shared/account/query-client.tsx';
import { pageStore } from '#renderer/shared/page-store.ts';
import { openTestPage } from '#renderer/shared/testing/open-test-page.ts';
import type { ProjectDocument } from '#shared/ipc/namespaces/doc-sync.ts';
import { CONVERSATION_QUERY_KEY } from '../conversations/conversation-api.ts';
import { chatSubmissionService } from '../run/asking/chat-submission-service.ts';
import { editWaiting, stopEditing } from '../run/waiting/edit-waiting.ts';
import type { WaitingQuestion } from '../run/waiting/waiting-questions.ts';
import { sharedDocumentIdAtom } from '../viewed-document/viewed-document.ts';
import { ViewedDocumentSwitch } from '../viewed-document/viewed-document-switch.tsx';
import { CanvasModeSwitch } from './canvas-mode-switch.tsx';
import { ComposerFrame } from './composer-frame.tsx';
import { FileContextPreview } from './file-context-preview.tsx';
import { useChatComposerController } from './use-chat-composer-controller.ts';

const composer = composers.chatWindow;
/**
 * The picture counts as uploaded already, and its id also forms the preview URL: 'first' gives
 * blob:first.
 */
const image = (id: string): AttachedImage => ({ id, previewUrl: `blob:${id}`, status: 'uploaded' });
/**
 * One object is shared by the tests, because the controller compares contexts by identity and a
 * test below checks with toBe that this one was kept.
 */
const selection = { conversationId: '1', title: null, selectedContent: 'x' };
const attached = () => pageStore.get(composer.attachedImagesAtom).map(({ id }) => id);

// The composer is module-wide and outlives a test, so each test begins with a reset one that holds
// a picture and a canvas selection.
beforeEach(() => {
  // jsdom does not implement revokeObjectURL, so a stub is needed wherever preview URLs are
  // released.
  URL.revokeObjectURL = vi.fn();
  composer.reset();
  composer.addAttachedImages([image('first')]);
  composer.setCanvasContext(selection);
});

test('attachments added while a question is being sent stay for the next one', async () => {
  // The test settles this promise itself, so that sending stays pending while the second picture
  // is added.
  const sending = Promise.withResolvers<boolean>();
  const submit = vi.spyOn(chatSubmissionService, 'handleChatSubmit').mockReturnValue(sending.promise);
  const { result } = renderHook(() => useChatComposerController({ contextKey: 'chatWindow' }), {
    wrapper: QueryProvider,
  });
  // Not awaited yet: handleSubmit runs up to its own await at once, so it has already read the
  // pictures when 'second' arrives.
  const isSent = result.current.handleSubmit('How much is the rent?');
  act(() => composer.addAttachedImages([image('second')]));
  sending.resolve(true);
  expect(await act(() => isSent)).toBe(true);
  // The third argument is the list as it was read before sending. Removal afterwards goes by those
  // ids, which is why 'second' is left.
  expect(submit.mock.lastCall?.[2]).toEqual([image('first')]);
  expect(attached()).toEqual(['second']);
  // The context is still the same object as at sending, so it is cleared with the question.
  expect(pageStore.get(composer.canvasContextAtom)).toBeNull();
});

test('a canvas is requested for one answer, and again when its question is edited', async () => {
  await openTestPage('en');
  const submit = vi.spyOn(chatSubmissionService, 'handleChatSubmit').mockResolvedValue(true);
  const { result } = renderHook(() => useChatComposerController({ contextKey: 'chatWindow' }), {
    wrapper: QueryProvider,
  });
  // The button and the hook are rendered apart and share nothing but the composer's state, so the
  // button shows what handleSubmit changed there.
  render(<CanvasModeSwitch contextKey="chatWindow" />);
  const choice = screen.getByRole('button', { name: 'Canvas', pressed: false });
  fireEvent.click(choice);
  await act(() => result.current.handleSubmit('The rent'));
  // The fifth argument holds the options. They were read before the request was taken back, so
  // they say true although the button is no longer pressed.
  expect(submit.mock.lastCall?.[4]).toMatchObject({ isCanvasRequested: true });
  expect(choice.ariaPressed).toBe('false');

  const question = { content: 'The rent', files: [], images: [], canvas_requested: true, language: 'en' };
  // Editing a waiting question brings its canvas request back into the field, and ending the edit
  // restores the switch to off.
  act(() => editWaiting({ id: '1', document: [['The rent']], question } as unknown as WaitingQuestion));
  expect(choice.ariaPressed).toBe('true');
  act(stopEditing);
  expect(choice.ariaPressed).toBe('false');
});

test('a question says which part of a file to change, and does so again after it was edited', async () => {
  // Here ask is replaced, not handleChatSubmit, so the real submission runs and the test can look
  // at the question it builds.
  const ask = vi.spyOn(chatSubmissionService, 'ask').mockReturnValue(true);
  const { result } = renderHook(() => useChatComposerController({ contextKey: 'chatWindow' }), {
    wrapper: QueryProvider,
  });
  const target = { artifact_id: 3, label: 'Prices.xlsx · B2' };
  // Setting a file context drops the canvas selection made in beforeEach, as the next check shows.
  act(() => composer.setFileContext({ conversationId: '1', target, selectedContent: '49' }));
  expect(pageStore.get(composer.canvasContextAtom)).toBeNull();
  await act(() => result.current.handleSubmit('Make it 50'));
  const question = ask.mock.lastCall?.[0];
  expect(question).toMatchObject({ file_target: target, selected_content: '49' });
  expect(pageStore.get(composer.fileContextAtom)).toBeNull();

  // The question built above is fed back as a waiting one, so the file target must survive being
  // stored in it and read out again.
  const waiting = { id: '1', runId: '1', document: [['Make it 50']], question };
  act(() => editWaiting(waiting as unknown as WaitingQuestion));
  await act(() => result.current.handleSubmit('Make it 51'));
  expect(ask.mock.lastCall?.[0]).toMatchObject({ file_target: target, selected_content: '49' });

  await openTestPage('en');
  render(<FileContextPreview contextKey="chatWindow" />);
  // The second submission has cleared the target, so it is set anew for the strip to show.
  act(() => composer.setFileContext({ conversationId: '1', target, selectedContent: '49' }));
  expect(screen.getByText('Editing: Prices.xlsx · B2')).toBeDefined();
  fireEvent.click(screen.getByRole('button', { name: 'Remove edit target' }));
  await act(() => result.current.handleSubmit('How much is it?'));
  // After removal the property has to be missing altogether.
  expect(ask.mock.lastCall?.[0]).not.toHaveProperty('file_target');
});

test('a question that could not be sent keeps its attachments', async () => {
  vi.spyOn(chatSubmissionService, 'handleChatSubmit').mockResolvedValue(false);
  const { result } = renderHook(() => useChatComposerController({ contextKey: 'chatWindow' }), {
    wrapper: QueryProvider,
  });
  expect(await act(() => result.current.handleSubmit('How much is the rent?'))).toBe(false);
  expect(attached()).toEqual(['first']);
  // A refused question makes the controller return before it clears anything, so the very same
  // object is still there.
  expect(pageStore.get(composer.canvasContextAtom)).toBe(selection);
});

test('a question is suggested only while nothing is attached that it would be about', () => {
  pageStore.set(viewingChatIdAtom, '1');
  // Fills the query cache, so that the hook finds the conversation at once. The suggestion is
  // taken from its last message.
  queryClient.setQueryData(CONVERSATION_QUERY_KEY('1'), { messages: [{ suggestion: 'Summarise Lease' }] });
  const { result } = renderHook(
    () => useChatComposerController({ contextKey: 'chatWindow', includeHistoryLoading: true }),
    { wrapper: QueryProvider },
  );
  // A picture and a selection are attached at first. Removing one still leaves the other, so the
  // suggestion appears after both are gone.
  act(() => composer.removeAttachedImages(['first']));
  expect(result.current.suggestion).toBeUndefined();
  act(() => composer.clearCanvasContext());
  expect(result.current.suggestion).toBe('Summarise Lease');
  act(() => composer.addAttachedImages([image('second')]));
  expect(result.current.suggestion).toBeUndefined();
});

test('a document can be let go the moment it reaches the question field', async () => {
  await openTestPage('en');
  render(<ComposerFrame contextKey="chatWindow">{null}</ComposerFrame>);
  const frame = document.querySelector('[data-chat-input-drop-frame]') as Element;
  // Just enough of a DataTransfer for the frame's check: a type and the path it yields.
  const dataTransfer = { types: ['application/x-torvan-file-tree-file'], getData: () => 'Lease.pdf' };
  // Without more movement no other event tells the browser that it may be dropped here.
  const isRefused = fireEvent.dragEnter(frame, { dataTransfer });
  // fireEvent returns false when a handler called preventDefault, so false means that the frame
  // accepts the drag.
  expect(isRefused).toBe(false);
});

test('a question says which document is on view, unless its user has switched that off', async () => {
  await openTestPage('en');
  const { set, get } = pageStore;
  // The document is found in two steps: Lease.pdf leads to 'a', and 'a' to document 7.
  set(pathToMd5Atom, new Map([['Lease.pdf', 'a']]));
  set(md5ToDocumentAtom, new Map([['a', { documentId: 7, status: 'COMPLETED' } as ProjectDocument]]));
  render(<ViewedDocumentSwitch />);
  // Without an open panel there is neither a button nor an id to share, though the document is
  // already known.
  expect([screen.queryByRole('button'), get(sharedDocumentIdAtom)]).toEqual([null, undefined]);
  act(() => openPanel(filePanel('Lease.pdf')));
  expect(get(sharedDocumentIdAtom)).toBe(7);
  fireEvent.click(screen.getByRole('button', { name: 'Viewing panel: Lease.pdf', pressed: true }));
  expect(get(sharedDocumentIdAtom)).toBeUndefined();
  // Presses the switch once more, so that sharing is not left off.
  fireEvent.click(screen.getByRole('button', { pressed: false }));
});
