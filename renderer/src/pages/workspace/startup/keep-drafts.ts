import { z } from 'zod';
import { composers } from '#renderer/features/composer/composer.ts';
import { pageStore } from '#renderer/shared/page-store.ts';

const KEY = 'drafts';

const tagSchema = z.object({ path: z.string(), isFolder: z.boolean(), isPinned: z.boolean().optional() });
const documentSchema = z.array(z.array(z.union([z.string(), tagSchema])));
const draftsSchema = z.object({ chatWindow: documentSchema, home: documentSchema });

/** Questions that were typed but not sent are still there when the page is loaded anew, as after a crash. */
export function keepDrafts(): () => void {
  restore();
  const fields = [composers.chatWindow, composers.home];
  const stops = fields.map(({ documentAtom }) => pageStore.sub(documentAtom, keep));
  return () => stops.forEach((stop) => void stop());
}

function keep(): void {
  const drafts = {
    chatWindow: pageStore.get(composers.chatWindow.documentAtom),
    home: pageStore.get(composers.home.documentAtom),
  };
  try {
    sessionStorage.setItem(KEY, JSON.stringify(drafts));
  } catch (error) {
    console.warn('[STORAGE] 입력 내용 저장 실패', error);
  }
}

function restore(): void {
  try {
    const drafts = draftsSchema.parse(JSON.parse(sessionStorage.getItem(KEY) ?? ''));
    composers.chatWindow.setDocument(drafts.chatWindow);
    composers.home.setDocument(drafts.home);
  } catch {
    // There are none.
  }
}
