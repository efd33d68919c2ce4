import { z } from 'zod';
import { selectedQuickActionAtom } from '#renderer/features/chat/quick-actions/quick-action.ts';
import { quickActionTemplateText } from '#renderer/features/chat/quick-actions/quick-action-template-text.ts';
import { unsentQuestionAtom } from '#renderer/features/chat/run/chat-runs.ts';
import { editedWaitingAtom } from '#renderer/features/chat/run/waiting/edit-waiting.ts';
import { waitingQuestionsAtom } from '#renderer/features/chat/run/waiting/waiting-questions.ts';
import {
  type Composer,
  composers,
  documentOf,
  type InputDocument,
  textOf,
} from '#renderer/features/composer/composer.ts';
import { viewingChatIdAtom } from '#renderer/features/layout/viewing-chat.ts';
import { hasNoPanelsAtom } from '#renderer/features/panels/panels.ts';
import { projectIdAtom } from '#renderer/features/project/project.ts';
import { joinStops } from '#renderer/shared/join-stops.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { keepLocally, readLocally } from '#renderer/shared/storage/keep-locally.ts';
import { storedRecord } from '#renderer/shared/storage/stored-record.ts';
import { areaLog } from '#shared/log/area-log.ts';

const log = areaLog('DRAFTS');

const PAUSE_MS = 300;

const tagSchema = z.object({ path: z.string(), isFolder: z.boolean(), isPinned: z.boolean().optional() });
const documentSchema = z.array(z.array(z.union([z.string(), tagSchema])));
const draftsRecord = storedRecord<Drafts>({
  schema: z.object({ chatWindow: documentSchema, home: documentSchema }),
  upgrades: [(drafts) => drafts],
});
type Drafts = Record<'chatWindow' | 'home', InputDocument>;

const noDrafts: Drafts = { chatWindow: documentOf(''), home: documentOf('') };
const EMPTY = draftsRecord.toText(noDrafts);

/** One after the other, so that the latest drafts are stored in the end. */
let writing: Promise<void> = Promise.resolve();
let writeNow = () => {};

/** Resolves once the questions that are typed now are stored. To be called before the page ends. */
export function storeDrafts(): Promise<void> {
  writeNow();
  return writing;
}

/** Questions that were typed but did not reach the service are there again when their folder is opened the next time. */
export function keepDrafts(): () => void {
  /** Until the drafts of a project are back, nothing is written down for it. */
  let keptId: number | null = null;
  /** As they are stored. */
  let kept = EMPTY;
  let timer: ReturnType<typeof setTimeout> | undefined;

  writeNow = () => {
    clearTimeout(timer);
    timer = undefined;
    const drafts = draftsRecord.toText(presentDrafts());
    // What could not be read, for instance because the key ring is locked, stays as it is.
    if (keptId === null || drafts === kept) return;
    kept = drafts;
    write(keptId, drafts);
  };
  // Writing takes longer than a key may.
  const writeSoon = () => {
    timer ??= setTimeout(writeNow, PAUSE_MS);
  };
  let restored = new Set<string>();
  /** After a crash the browser may still hold the draft of a question that was sent, and now waits to be asked. */
  const clearSentDrafts = () => {
    if (pageStore.get(editedWaitingAtom)) return;
    const sent = new Set(pageStore.get(waitingQuestionsAtom).map(({ document }) => textOf(document)));
    for (const { documentAtom, reset } of Object.values(composers)) {
      const text = textOf(pageStore.get(documentAtom));
      if (text !== '' && sent.has(text) && restored.delete(text)) reset();
    }
  };
  const changeProject = async () => {
    const projectId = pageStore.get(projectIdAtom);
    if (projectId === null || projectId === keptId) return;
    // What was typed stays in the fields, and is the next project's from now on.
    if (keptId !== null) write(keptId, EMPTY);
    keptId = null;
    await writing;
    const drafts = await read(projectId);
    if (projectId !== pageStore.get(projectIdAtom)) return;
    restore(drafts);
    restored = new Set(Object.values(drafts).map(textOf));
    clearSentDrafts();
    keptId = projectId;
    kept = draftsRecord.toText(drafts);
    writeSoon();
  };

  void changeProject();
  window.addEventListener('pagehide', writeNow);
  return joinStops([
    () => {
      writeNow();
      writeNow = () => {};
    },
    pageStore.sub(projectIdAtom, () => void changeProject()),
    pageStore.sub(composers.chatWindow.documentAtom, writeSoon),
    pageStore.sub(composers.home.documentAtom, writeSoon),
    pageStore.sub(unsentQuestionAtom, writeSoon),
    pageStore.sub(waitingQuestionsAtom, clearSentDrafts),
    () => window.removeEventListener('pagehide', writeNow),
  ]);
}

function presentDrafts(): Drafts {
  const { chatWindow, home } = composers;
  const action = pageStore.get(selectedQuickActionAtom);
  // A waiting question that is being edited is kept where it waits.
  const written = pageStore.get(editedWaitingAtom)?.aside.document ?? pageStore.get(chatWindow.documentAtom);
  const text = textOf(written);
  // A form that nobody has filled in is none of its user's words.
  const isTyped = text.trim() !== '' && !(action && text === quickActionTemplateText(action.id));
  return {
    chatWindow: isTyped ? written : documentOf(pageStore.get(unsentQuestionAtom) ?? ''),
    home: pageStore.get(home.documentAtom),
  };
}

/** Encrypted for the signed-in account, as are the texts of canvases. */
function write(projectId: number, drafts: string): void {
  const store = async () => {
    if (drafts === EMPTY) {
      localStorage.removeItem(keyOf(projectId));
      return;
    }
    const sealed = await window.torvan.auth.sealText(drafts);
    if (sealed.ok) keepLocally(keyOf(projectId), sealed.data);
    else log.warn('저장 실패', sealed.error);
  };
  writing = writing.then(store, store);
}

function restore({ chatWindow, home }: Drafts): void {
  // Where the home is on view, the chat's question would wait unseen.
  const isHomeOnView = pageStore.get(hasNoPanelsAtom) && pageStore.get(viewingChatIdAtom) === null;
  const isForHome = isHomeOnView && textOf(home).trim() === '';
  restoreInto(composers.home, isForHome ? chatWindow : home);
  if (!isForHome) restoreInto(composers.chatWindow, chatWindow);
}

function restoreInto({ isEmptyAtom, setDocument }: Composer, draft: InputDocument): void {
  if (pageStore.get(isEmptyAtom)) setDocument(draft);
}

async function read(projectId: number): Promise<Drafts> {
  const stored = readLocally(keyOf(projectId));
  if (stored === null) return noDrafts;
  // Earlier versions did not encrypt them.
  const former = draftsRecord.fromText(stored);
  if (former) {
    write(projectId, draftsRecord.toText(former));
    return former;
  }
  const text = await window.torvan.auth.unsealText(stored);
  return (text.ok && draftsRecord.fromText(text.data)) || noDrafts;
}

function keyOf(projectId: number): string {
  return `drafts:${projectId}`;
}
