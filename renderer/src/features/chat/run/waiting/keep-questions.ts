import i18next from 'i18next';
import { createStore } from 'idb-keyval';
import { atom } from 'jotai';
import { toast } from 'sonner';
import { z } from 'zod';
import { composers } from '#renderer/features/composer/composer.ts';
import { formerProjectId } from '#renderer/features/project/former-project-id.ts';
import { projectIdAtom } from '#renderer/features/project/project.ts';
import { type RecordKeeper, StoredRecordKeeper, type Taken } from '#renderer/shared/account/page-records.ts';
import { joinStops } from '#renderer/shared/join-stops.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { storedRecord } from '#renderer/shared/storage/stored-record.ts';
import { TimeSlices } from '#shared/async/time-slices.ts';
import { withinTimeLimit } from '#shared/async/within-time-limit.ts';
import { areaLog } from '#shared/log/area-log.ts';
import { chatRunsAtom, newChatId } from '../chat-runs.ts';
import { takeEarlierDrafts } from './earlier-drafts.ts';
import { editedWaitingAtom, withEdits } from './edit-waiting.ts';
import { showTyped, type TypedQuestions, typedQuestions, typedQuestionsSchema } from './typed-questions.ts';
import { addWaiting, type WaitingQuestion, waitingQuestionsAtom } from './waiting-questions.ts';

const log = areaLog('CHAT');

/** Writing takes longer than a key may. */
const PAUSE_MS = 300;
const STORED_WITHIN_MS = 2_000;

/** What people have written for the agent in one project, and the service does not have yet. */
interface Unsent {
  typed?: TypedQuestions;
  waiting: readonly WaitingQuestion[];
}

const unsentRecord = storedRecord<Unsent>({
  schema: z.object({
    typed: typedQuestionsSchema.optional(),
    waiting: z.array(z.custom<WaitingQuestion>()),
  }),
  upgrades: [(unsent) => unsent],
});

const nothing: Unsent = { waiting: [] };
const NOTHING = unsentRecord.toText(nothing);

const records = {
  store: createStore('chat', 'waiting-questions'),
  toText: unsentRecord.toText,
  fromText(text: string): Unsent {
    // Earlier versions stored the waiting questions alone.
    if (text.startsWith('[')) return { waiting: JSON.parse(text) };
    return unsentRecord.fromText(text) ?? nothing;
  },
};

/** What is stored for a project. */
interface Kept {
  keeper: RecordKeeper<Unsent>;
  text: string;
}

interface Change {
  kept: Kept;
  unsent: Unsent;
  text: string;
}

/** Includes projects that were closed, because this page still sends their questions. */
const projects = new Map<number, Kept>();

/** Whether a waiting question has not been stored yet. */
export const isStoringAtom = atom(false);

/** One after the other, so that no question is deleted in one place before it is stored in another. */
let writing: Promise<boolean> = Promise.resolve(true);
let writeNow = () => {};

/**
 * Resolves when all that was typed or waits has been stored, or when that has failed. A key ring or a disk that doesn't
 * respond must hold up neither new questions nor the end of the page, so there is a time limit.
 */
export async function questionsStored(): Promise<void> {
  // A question that was just sent is still being taken out of its field.
  await new TimeSlices().next();
  writeNow();
  await withinTimeLimit(writing, STORED_WITHIN_MS).catch((error) => log.warn('질문 저장 지연', error));
}

/**
 * Stores what people have written until the service has it, one record for each page and project: a question is at any
 * time either in its field or among those that wait. Once the page has ended, another one takes its record over.
 */
export function keepQuestions(): () => void {
  /** The project in whose record the fields are: the open one, once it was looked through for earlier questions. */
  let fieldsOf: number | null = null;
  let timer: ReturnType<typeof setTimeout> | undefined;

  writeNow = () => {
    clearTimeout(timer);
    timer = undefined;
    const waiting = Map.groupBy(pageStore.get(waitingQuestionsAtom), ({ projectId }) => projectId);
    // First where typed words are now, then where they come from.
    const ids = new Set([...(fieldsOf === null ? [] : [fieldsOf]), ...waiting.keys(), ...projects.keys()]);
    const changed = [...ids].flatMap((id): Change | [] => {
      const unsent = {
        typed: id === fieldsOf ? typedQuestions() : undefined,
        waiting: (waiting.get(id) ?? []).map(withEdits),
      };
      const text = unsentRecord.toText(unsent);
      const kept = keptOf(id);
      if (text === kept.text) return [];
      kept.text = text;
      return { kept, unsent, text };
    });
    if (changed.length > 0) writing = writing.then(() => store(changed));
    const latest = writing;
    void latest.then(() => {
      if (latest === writing && timer === undefined) pageStore.set(isStoringAtom, false);
    });
  };
  const writeSoon = (milliseconds: number) => {
    if (milliseconds === 0) clearTimeout(timer);
    else if (timer !== undefined) return;
    timer = setTimeout(() => writeNow(), milliseconds);
  };
  // What was sent must not come back after a crash.
  const hasTyped = () =>
    writeSoon(Object.values(composers).every((composer) => composer.isEmpty()) ? 0 : PAUSE_MS);
  const hasWaiting = () => {
    pageStore.set(isStoringAtom, true);
    writeSoon(0);
  };

  const takeOver = async () => {
    const projectId = pageStore.get(projectIdAtom);
    if (projectId === null) return;
    const isOpen = () => pageStore.get(projectIdAtom) === projectId;
    // Where somebody is at work already, words that were typed elsewhere stay out of their way.
    const isOpening = projectId !== fieldsOf;
    const show = (typed: TypedQuestions) => {
      if (!isOpening || !isOpen() || !showTyped(typed)) return false;
      fieldsOf = projectId;
      return true;
    };
    const takeFrom =
      (adopt: (question: WaitingQuestion) => WaitingQuestion) =>
      ({ typed, waiting }: Unsent): Taken<Unsent> => {
        const isShown = typed !== undefined && show(typed);
        if (waiting.length === 0) return isShown;
        addWaiting(...waiting.map(adopt));
        return !typed || isShown || { rest: { typed, waiting: [] } };
      };
    const { keeper } = keptOf(projectId);
    try {
      await keeper.takeOver(takeFrom(asFound));
      const formerId = await formerProjectId(projectId);
      if (formerId !== null) await keeper.takeOver(takeFrom(asLost(projectId)), `project:${formerId}`);
    } catch (error) {
      log.warn('보관된 질문 읽기 실패', error);
    }
    const earlier = isOpening ? await takeEarlierDrafts(projectId, show) : undefined;
    if (isOpen()) fieldsOf = projectId;
    writeNow();
    if (earlier && (await writing)) await earlier.delete();
  };

  void takeOver();
  // Another window may have been closed, whose questions this page takes over.
  window.addEventListener('focus', takeOver);
  window.addEventListener('pagehide', writeNow);
  const fields = Object.values(composers).flatMap((composer) => [
    composer.documentAtom,
    composer.attachedImagesAtom,
    composer.fileContextAtom,
  ]);
  return joinStops([
    () => {
      writeNow();
      window.removeEventListener('pagehide', writeNow);
      writeNow = () => {};
      const ended = [...projects.values()];
      projects.clear();
      void writing.then(() => Promise.all(ended.map(({ keeper }) => keeper.release())));
    },
    () => window.removeEventListener('focus', takeOver),
    pageStore.sub(projectIdAtom, takeOver),
    pageStore.sub(waitingQuestionsAtom, hasWaiting),
    pageStore.sub(editedWaitingAtom, hasTyped),
    ...fields.map((field) => pageStore.sub(field, hasTyped)),
  ]);
}

/** Who has asked something else since then decides about what another page could not send. */
function asFound(question: WaitingQuestion): WaitingQuestion {
  const hasAskedSince = pageStore.get(chatRunsAtom).size > 0;
  return question.isAsked && hasAskedSince ? { ...question, state: 'unsent' } : question;
}

/** The service has lost their conversations, and does not have all documents again yet. */
function asLost(projectId: number) {
  return (question: WaitingQuestion): WaitingQuestion => ({
    ...question,
    projectId,
    runId: newChatId(projectId),
    state: 'unsent',
  });
}

/** Resolves to whether it succeeded. */
async function store(changed: readonly Change[]): Promise<boolean> {
  try {
    for (const { kept, unsent, text } of changed) await kept.keeper.write(text === NOTHING ? null : unsent);
    return true;
  } catch (error) {
    log.warn('질문 저장 실패', error);
    toast.error(i18next.t('chat:draftSaveFailed'), { id: 'draft-save-failed' });
    // There may be room on the disk the next time.
    for (const { kept, text } of changed) if (kept.text === text) kept.text = '';
    return false;
  }
}

function keptOf(projectId: number): Kept {
  const known = projects.get(projectId);
  if (known) return known;
  const kept = { keeper: new StoredRecordKeeper(records, `project:${projectId}`), text: NOTHING };
  projects.set(projectId, kept);
  return kept;
}
