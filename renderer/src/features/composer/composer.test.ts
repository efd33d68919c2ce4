import { beforeEach, expect, test } from 'vitest';
import { pageStore } from '#renderer/shared/page-store.ts';
import { joinPath } from '#renderer/shared/paths.ts';
import { composers, documentOf, textOf } from './composer.ts';

const { home } = composers;
const file = (path: string) => ({ path, isFolder: false });

beforeEach(() => home.reset());

test('a file is tagged only once, also if its tag has not been inserted yet', () => {
  home.setDocument([['Compare ', file('a.pdf'), ' with'], []]);
  expect(home.addFileMetas([file('a.pdf'), file('b.pdf'), file('b.pdf')])).toEqual([file('b.pdf')]);
  expect(home.addFileMetas([file('b.pdf')])).toEqual([]);
  expect(pageStore.get(home.fileMetasAtom)).toEqual([file('a.pdf'), file('b.pdf')]);
});

test('a document is converted to text and back', () => {
  const text = 'Reference: @\n\nShort, please';
  expect(textOf(documentOf(text))).toBe(text);
  expect(textOf([[file(joinPath('Contracts', 'a.pdf')), ' ends when?']])).toBe('@a.pdf ends when?');
});

test('forgetTags replaces tags by their names', () => {
  home.setDocument([['Compare ', file('a.pdf')]]);
  home.addFileMetas([file('b.pdf')]);
  home.forgetTags();
  expect([pageStore.get(home.userInputAtom), pageStore.get(home.fileMetasAtom)]).toEqual([
    'Compare @a.pdf',
    [],
  ]);
});

test('reset removes the text, tags and attachments', () => {
  home.addFileMetas([file('a.pdf')]);
  home.addAttachedImages([{ id: '1', previewUrl: 'blob:1', status: 'uploaded' }]);
  home.setCanvasContext({ conversationId: '1', title: null, selectedContent: 'x' });
  home.reset('New');
  const { userInputAtom, fileMetasAtom, attachedImagesAtom, canvasContextAtom } = home;
  const values = [userInputAtom, fileMetasAtom, attachedImagesAtom, canvasContextAtom].map((each) =>
    pageStore.get<unknown>(each),
  );
  expect(values).toEqual(['New', [], [], null]);
});

test('a question can’t be sent until all of its attachments are ready', async () => {
  const { awaitCanvasContext, isAttachingAtom } = home;
  const first = Promise.withResolvers<void>();
  const second = Promise.withResolvers<void>();
  const all = [first, second].map(({ promise }) => awaitCanvasContext(promise));
  first.resolve();
  await all[0];
  expect(pageStore.get(isAttachingAtom)).toBe(true);
  second.reject(new Error('no canvas'));
  await expect(all[1]).rejects.toThrow();
  expect(pageStore.get(isAttachingAtom)).toBe(false);
});
