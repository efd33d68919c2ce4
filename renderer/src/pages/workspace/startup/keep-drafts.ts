import { z } from 'zod';
import { selectedQuickActionAtom } from '#renderer/features/chat/quick-actions/quick-action.ts';
import { quickActionTemplateText } from '#renderer/features/chat/quick-actions/quick-action-template-text.ts';
import { unsentQuestionAtom } from '#renderer/features/chat/run/chat-runs.ts';
import {
  type Composer,
  composers,
  documentOf,
  type InputDocument,
  textOf,
} from '#renderer/features/composer/composer.ts';
import { hasNoPanelsAtom } from '#renderer/features/panels/panels.ts';
import { projectIdAtom } from '#renderer/features/project/project.ts';
import { keepLocally, readLocally } from '#renderer/shared/keep-locally.ts';
import { pageStore } from '#renderer/shared/page-store.ts';

const PAUSE_MS = 300;

const tagSchema = z.object({ path: z.string(), isFolder: z.boolean(), isPinned: z.boolean().optional() });
const documentSchema = z.array(z.array(z.union([z.string(), tagSchema])));
const draftsSchema = z.object({ chatWindow: documentSchema, home: documentSchema });
type Drafts = Record<keyof z.infer<typeof draftsSchema>, InputDocument>;

const noDrafts: Drafts = { chatWindow: documentOf(''), home: documentOf('') };

/** Questions that were typed but did not reach the service are there again when their folder is opened the next time. */
export function keepDrafts(): () => void {
  /** Until the drafts of a project are back, nothing is written down for it. */
  let keptId: number | null = null;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const writeNow = () => {
    clearTimeout(timer);
    timer = undefined;
    if (keptId !== null) write(keptId, presentDrafts());
  };
  // Writing takes longer than a key may.
  const writeSoon = () => {
    timer ??= setTimeout(writeNow, PAUSE_MS);
  };
  const changeProject = () => {
    const projectId = pageStore.get(projectIdAtom);
    if (projectId === null || projectId === keptId) return;
    // What was typed stays in the fields, and is the next project's from now on.
    if (keptId !== null) write(keptId, noDrafts);
    keptId = projectId;
    restore(projectId);
  };

  changeProject();
  const stops = [
    pageStore.sub(projectIdAtom, changeProject),
    pageStore.sub(composers.chatWindow.documentAtom, writeSoon),
    pageStore.sub(composers.home.documentAtom, writeSoon),
    pageStore.sub(unsentQuestionAtom, writeSoon),
  ];
  window.addEventListener('pagehide', writeNow);
  return () => {
    window.removeEventListener('pagehide', writeNow);
    for (const stop of stops) stop();
    writeNow();
  };
}

function presentDrafts(): Drafts {
  const { chatWindow, home } = composers;
  const action = pageStore.get(selectedQuickActionAtom);
  const text = pageStore.get(chatWindow.userInputAtom);
  // A form that nobody has filled in is none of its user's words.
  const isTyped = text.trim() !== '' && !(action && text === quickActionTemplateText(action.id));
  return {
    chatWindow: isTyped
      ? pageStore.get(chatWindow.documentAtom)
      : documentOf(pageStore.get(unsentQuestionAtom) ?? ''),
    home: pageStore.get(home.documentAtom),
  };
}

function write(projectId: number, drafts: Drafts): void {
  keepLocally(keyOf(projectId), JSON.stringify(drafts));
}

function restore(projectId: number): void {
  const { chatWindow, home } = read(projectId);
  // Without documents the home is on view, and the chat's question would wait unseen.
  const isForHome = pageStore.get(hasNoPanelsAtom) && textOf(home).trim() === '';
  restoreInto(composers.home, isForHome ? chatWindow : home);
  if (!isForHome) restoreInto(composers.chatWindow, chatWindow);
}

function restoreInto({ isEmptyAtom, setDocument }: Composer, draft: InputDocument): void {
  if (pageStore.get(isEmptyAtom)) setDocument(draft);
}

function read(projectId: number): Drafts {
  try {
    return draftsSchema.parse(JSON.parse(readLocally(keyOf(projectId)) ?? 'null'));
  } catch {
    return noDrafts;
  }
}

function keyOf(projectId: number): string {
  return `drafts:${projectId}`;
}
