import { atom } from 'jotai';
import type { InputDocument } from '#renderer/features/composer/composer.ts';
import { pageStore } from '#renderer/shared/page-store.ts';
import { type Question, viewedRunAtom, viewedRunIdAtom } from '../chat-runs.ts';

/** A question that the service does not have yet, most often because it answers another one. */
export interface WaitingQuestion {
  /** Also its id at the service, which takes each question only once. */
  readonly id: string;
  readonly projectId: number;
  /** Of the run that it waits for: a conversation, or one that is yet to begin. */
  readonly runId: string;
  readonly question: Question;
  /** As it was typed. */
  readonly document: InputDocument;
  /** "pending": on its way into the running answer; "failed": it could not go there. */
  readonly state: 'queued' | 'pending' | 'failed';
  /**
   * The number of messages that its conversation held when it was sent. Until the service has answered, it may be
   * among those that came later.
   */
  readonly sentAfter?: number;
  /** It went out at once. The conversation shows what becomes of it. */
  readonly isAsked?: boolean;
}

/** In the order in which they are sent. */
export const waitingQuestionsAtom = atom<readonly WaitingQuestion[]>([]);

const askedIdAtom = atom((get) => get(viewedRunAtom)?.request.question_id);

/** Those on view. The one that is being asked shows in the conversation. */
export const viewedWaitingAtom = atom((get) => {
  const runId = get(viewedRunIdAtom);
  const askedId = get(askedIdAtom);
  return get(waitingQuestionsAtom).filter((each) => each.runId === runId && each.id !== askedId);
});

export function waitingIn(runId: string): readonly WaitingQuestion[] {
  return pageStore.get(waitingQuestionsAtom).filter((each) => each.runId === runId);
}

export function addWaiting(...questions: readonly WaitingQuestion[]): void {
  pageStore.set(waitingQuestionsAtom, (others) => [...others, ...questions]);
}

export function updateWaiting(id: string, changes: Partial<WaitingQuestion>): void {
  pageStore.set(waitingQuestionsAtom, (questions) =>
    questions.map((each) => (each.id === id ? { ...each, ...changes } : each)),
  );
}

export function removeWaiting(...ids: readonly (string | undefined)[]): void {
  const isRemoved = ({ id }: WaitingQuestion) => ids.includes(id);
  if (!pageStore.get(waitingQuestionsAtom).some(isRemoved)) return;
  pageStore.set(waitingQuestionsAtom, (questions) => questions.filter((each) => !isRemoved(each)));
}

/** What waited for a conversation to begin is a part of it from now on. */
export function moveWaiting(fromRunId: string, runId: string): void {
  for (const { id } of waitingIn(fromRunId)) updateWaiting(id, { runId });
}
