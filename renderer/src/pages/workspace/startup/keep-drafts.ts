import { createStore, del, get, set } from 'idb-keyval';
import { z } from 'zod';
import { selectedQuickActionAtom } from '#renderer/features/chat/quick-actions/quick-action.ts';
import { quickActionTemplateText } from '#renderer/features/chat/quick-actions/quick-action-template-text.ts';
import { unsentQuestionAtom } from '#renderer/features/chat/run/chat-runs.ts';
import { editedWaitingAtom } from '#renderer/features/chat/run/waiting/edit-waiting.ts';
import { waitingStored } from '#renderer/features/chat/run/waiting/keep-waiting.ts';
import { waitingQuestionsAtom } from '#renderer/features/chat/run/waiting/waiting-questions.ts';
import {
  type Composer,
  composers,
  documentOf,
  type FileContext,
  type InputDocument,
  textOf,
} from '#renderer/features/composer/composer.ts';
import { viewingChatIdAtom } from '#renderer/features/layout/viewing-chat.ts';
import { hasNoPanelsAtom } from '#renderer/features/panels/panels.ts';
import { projectIdAtom } from '#renderer/features/project/project.ts';
import { joinStops } from '#renderer/shared/join-stops.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { readLocally } from '#renderer/shared/storage/keep-locally.ts';
import { storedRecord } from '#renderer/shared/storage/stored-record.ts';
import { withinTimeLimit } from '#shared/async/within-time-limit.ts';
import { areaLog } from '#shared/log/area-log.ts';
import { FileTarget } from '#shared/service-api/file-targets.ts';

const log = areaLog('DRAFTS');

const PAUSE_MS = 300;
const STORED_WITHIN_MS = 2_000;

const tagSchema = z.object({ path: z.string(), isFolder: z.boolean(), isPinned: z.boolean().optional() });
const documentSchema = z.array(z.array(z.union([z.string(), tagSchema])));
const fileContextSchema = z.object({
  conversationId: z.string(),
  target: FileTarget,
  selectedContent: z.string(),
});
const draftsRecord = storedRecord<Drafts>({
  schema: z.object({
    chatWindow: documentSchema,
    home: documentSchema,
    fileContext: fileContextSchema.optional(),
  }),
  upgrades: [(drafts) => drafts],
});
interface Drafts extends Record<'chatWindow' | 'home', InputDocument> {
  /** What the question in the chat asks to change. */
  fileContext?: FileContext;
}

const noDrafts: Drafts = { chatWindow: documentOf(''), home: documentOf('') };
const EMPTY = draftsRecord.toText(noDrafts);

/** The browser writes its database to the disk at once, and `localStorage` up to a minute later. */
const database = createStore('drafts', 'questions');

/** One after the other, so that the latest drafts are stored in the end. */
let writing: Promise<unknown> = Promise.resolve();
let writeNow = () => {};

/**
 * Resolves once the questions that are typed now are stored. To be called before the page ends, which a key ring or a
 * database that doesn't respond must not hold up.
 */
export async function storeDrafts(): Promise<void> {
  writeNow();
  await withinTimeLimit(writing, STORED_WITHIN_MS).catch((error) => log.warn('저장 지연', error));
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
    void write(keptId, drafts).then((isStored) => {
      // There may be room on the disk the next time.
      if (!isStored && kept === drafts) kept = '';
    });
  };
  // Writing takes longer than a key may.
  const writeSoon = () => {
    // The question was sent, and must not come back after a crash.
    if (Object.values(composers).every((composer) => composer.isEmpty())) writeNow();
    else timer ??= setTimeout(writeNow, PAUSE_MS);
  };
  let restored = new Set<string>();
  /** After a crash there may still be a draft, complete or not, of a question that was sent and now waits to be asked. */
  const clearSentDrafts = () => {
    if (pageStore.get(editedWaitingAtom)) return;
    const sent = pageStore.get(waitingQuestionsAtom).map(({ document }) => textOf(document));
    for (const { documentAtom, reset } of Object.values(composers)) {
      const text = textOf(pageStore.get(documentAtom));
      const isSent = text !== '' && sent.some((question) => question.startsWith(text));
      if (isSent && restored.delete(text)) reset();
    }
  };
  const changeProject = async () => {
    const projectId = pageStore.get(projectIdAtom);
    if (projectId === null || projectId === keptId) return;
    // What was typed stays in the fields, and is the next project's from now on.
    if (keptId !== null) void write(keptId, EMPTY);
    keptId = null;
    await writing;
    const drafts = await read(projectId);
    if (projectId !== pageStore.get(projectIdAtom)) return;
    restore(drafts);
    restored = new Set([drafts.chatWindow, drafts.home].map(textOf));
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
    pageStore.sub(composers.chatWindow.fileContextAtom, writeSoon),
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
  const { document: written, fileContext } = pageStore.get(editedWaitingAtom)?.aside ?? {
    document: pageStore.get(chatWindow.documentAtom),
    fileContext: pageStore.get(chatWindow.fileContextAtom),
  };
  const text = textOf(written);
  // A form that nobody has filled in is none of its user's words.
  const isTyped = text.trim() !== '' && !(action && text === quickActionTemplateText(action.id));
  return {
    chatWindow: isTyped ? written : documentOf(pageStore.get(unsentQuestionAtom) ?? ''),
    home: pageStore.get(home.documentAtom),
    ...(fileContext && { fileContext }),
  };
}

/** Encrypted for the signed-in account, as are the texts of canvases. Resolves to whether they are stored. */
function write(projectId: number, drafts: string): Promise<boolean> {
  const store = async () => {
    try {
      if (drafts === EMPTY) {
        // Until then, this is the only place where a question is kept that has to wait.
        await waitingStored();
        await del(projectId, database);
      } else {
        const sealed = await window.torvan.auth.sealText(drafts);
        if (!sealed.ok) throw new Error(sealed.error);
        await set(projectId, sealed.data, database);
      }
      localStorage.removeItem(formerKeyOf(projectId));
      return true;
    } catch (error) {
      log.warn('저장 실패', error);
      return false;
    }
  };
  const stored = writing.then(store);
  writing = stored;
  return stored;
}

function restore({ chatWindow, home, fileContext }: Drafts): void {
  // Where the home is on view, the chat's question would wait unseen.
  const isHomeOnView = pageStore.get(hasNoPanelsAtom) && pageStore.get(viewingChatIdAtom) === null;
  const isForHome = isHomeOnView && textOf(home).trim() === '';
  restoreInto(composers.home, isForHome ? chatWindow : home);
  if (isForHome) return;
  restoreInto(composers.chatWindow, chatWindow);
  if (fileContext?.conversationId === pageStore.get(viewingChatIdAtom))
    composers.chatWindow.setFileContext(fileContext);
}

function restoreInto({ isEmptyAtom, setDocument }: Composer, draft: InputDocument): void {
  if (pageStore.get(isEmptyAtom)) setDocument(draft);
}

async function read(projectId: number): Promise<Drafts> {
  const stored = (await readStored(projectId)) ?? readLocally(formerKeyOf(projectId));
  if (stored === null) return noDrafts;
  // Earlier versions did not encrypt them.
  const former = draftsRecord.fromText(stored);
  if (former) {
    void write(projectId, draftsRecord.toText(former));
    return former;
  }
  const text = await window.torvan.auth.unsealText(stored);
  return (text.ok && draftsRecord.fromText(text.data)) || noDrafts;
}

async function readStored(projectId: number): Promise<string | undefined> {
  try {
    return await get<string>(projectId, database);
  } catch (error) {
    log.warn('읽기 실패', error);
    return undefined;
  }
}

/** Where earlier versions kept them in `localStorage`. */
function formerKeyOf(projectId: number): string {
  return `drafts:${projectId}`;
}
