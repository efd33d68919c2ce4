import i18next from 'i18next';
import { toast } from 'sonner';
import { beforeEach, expect, test, vi } from 'vitest';
import { md5ToDocumentAtom, pathToMd5Atom } from '#renderer/features/project/documents.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { joinPath } from '#renderer/shared/paths.ts';
import { selectedQuickActionAtom } from '../../quick-actions/quick-action.ts';
import { chatSubmissionService } from './chat-submission-service.ts';

const ask = vi.fn<typeof chatSubmissionService.ask>();
const image = { id: 'i', previewUrl: 'blob:i', uploadId: 'u' };
const submit = chatSubmissionService.handleChatSubmit.bind(chatSubmissionService);

beforeEach(() => {
  vi.spyOn(chatSubmissionService, 'ask').mockImplementation(ask.mockReset().mockReturnValue(true));
  vi.spyOn(i18next, 't').mockImplementation(((_key: string, values?: object) =>
    JSON.stringify(values)) as never);
  vi.spyOn(toast, 'error').mockReturnValue('');
  pageStore.set(
    pathToMd5Atom,
    new Map([
      ['a.pdf', 'a'],
      [joinPath('sub', 'b.pdf'), 'b'],
      [joinPath('sub', 'c.pdf'), 'c'],
    ]),
  );
  pageStore.set(
    md5ToDocumentAtom,
    new Map([
      ['a', { documentId: 1, md5Hash: 'a', status: 'COMPLETED' }],
      ['b', { documentId: 2, md5Hash: 'b', status: 'COMPLETED' }],
      ['c', { documentId: 3, md5Hash: 'c', status: 'PROCESSING' }],
    ]),
  );
});

test('a question is sent with its documents, pictures, selection and quick action', async () => {
  const action = { id: 2, title: 'Review', description: '', category: '', icon: '', canvas: false };
  pageStore.set(selectedQuickActionAtom, { ...action, prompt: 'Find what is missing' });
  const canvas = { conversationId: '1', title: null, selectedContent: 'x' };
  const tags = [
    { path: 'a.pdf', isFolder: false },
    { path: 'sub', isFolder: true },
  ];
  expect(await submit(' q ', tags, [{ ...image, status: 'uploaded' }], canvas)).toBe(true);
  expect(ask.mock.lastCall?.[0]).toEqual({
    content: 'q',
    files: [1, 2],
    images: ['u'],
    instructions: '{"title":"Review","prompt":"Find what is missing"}',
    selected_content: 'x',
    canvas_context: canvas,
  });
  expect(pageStore.get(selectedQuickActionAtom)).toBeNull();
});

test('a question is refused while pictures are uploading, or if its documents are missing', async () => {
  expect(await submit('q', [], [{ ...image, status: 'uploading' }], null)).toBe(false);
  expect(await submit('q', [{ path: 'gone.pdf', isFolder: false }], [], null)).toBe(false);
  expect(toast.error).toHaveBeenCalledTimes(2);
  expect(await submit(' \n', [], [], null)).toBe(false);
  expect(ask).not.toHaveBeenCalled();
});
